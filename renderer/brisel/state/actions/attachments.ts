/** The files that wait in a composer for its message. */
import { getDraftAttachments, setDraftAttachments } from '../../../lib/drafts/composer-attachments'
import { keepCopies } from '../../../lib/drafts/file-copies'
import { randomText } from '../../../lib/random-text'
import { dropAttachments } from '../store/composer'

/** Files of this machine, which go to the server with their message. */
export function localAttachments(files: readonly File[]) {
  keepCopies(files)
  return files.map((file) => ({
    id: `local-${Date.now()}-${randomText(9)}`,
    source: 'file',
    pendingFile: file,
    name: file.name,
    mime: file.type,
    size: file.size,
  }))
}

export const attachFiles = (key: string, files: readonly File[]): void =>
  setDraftAttachments(key, [...getDraftAttachments(key), ...localAttachments(files)])

/** Takes it out of the message. What the server holds of it stays in the task's list, where it can be deleted. */
export const removeAttachment = (key: string, id: string): void => dropAttachments(key, [{ id }])
