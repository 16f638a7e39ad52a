/** What an answer is written as, where it is not a message. */
export type ComposerOutput = 'doc'

/** What a send answers when the text has to stay in the composer, though nothing went wrong. */
export const KEEP_TEXT = Symbol('keep text')

/**
 * Takes a message. The composer lets go of the text when the send has ended well, and keeps it, with
 * the error's message below, when it has failed.
 */
export type ComposerSend = (text: string, options: { readonly output?: ComposerOutput }) => unknown
