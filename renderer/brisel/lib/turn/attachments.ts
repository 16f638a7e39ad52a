import type { MessageAttachment } from './types'

/** It stays where it is, and the agent is told how to read it there. */
export const isReference = ({ source }: MessageAttachment): boolean =>
  source === 'gdrive' || source === 'notion'

/** The server holds it, for one task. */
export const isUploaded = (one: MessageAttachment): boolean => !one.pendingFile && !isReference(one)
