import type { CDPSession } from 'playwright-core'

/** Shows a text as input methods do before somebody takes it. */
export const compose = (session: CDPSession, text: string) =>
  session.send('Input.imeSetComposition', {
    text,
    selectionStart: text.length,
    selectionEnd: text.length,
  })
