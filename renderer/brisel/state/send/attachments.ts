import { sharedTranslator } from '../../../lib/i18n'
import { copyOf } from '../../../lib/drafts/file-copies'
import { isTemporaryId } from '../../../lib/temporary-id'
import { uploadAttachments } from '../../api/attachments'
import { isReference, isUploaded } from '../../lib/turn/attachments'
import type { MessageAttachment } from '../../lib/turn/types'

type Attachments = readonly MessageAttachment[]

export interface SendableAttachments {
  /** All of them, as the message shows them. */
  readonly merged: Attachments
  readonly attachmentIds: readonly string[]
  /** Tells the agent of files that stay where they are. It belongs to the person's text. */
  readonly context: string
}

/** Uploads what is only chosen so far. */
export async function splitAttachmentsForSend(
  projectName: string | null | undefined,
  conversationId: string | null,
  attachments: Attachments,
): Promise<SendableAttachments> {
  const reference = attachments.filter(isReference)
  const files = attachments.flatMap(({ pendingFile }) => pendingFile ?? [])
  const ready = attachments.filter(isUploaded)
  const [uploaded, pages] = await Promise.all([
    upload(projectName, conversationId, files),
    notionPagesText(reference),
  ])
  const stored = [...ready, ...uploaded]
  return {
    merged: [...stored, ...reference],
    attachmentIds: stored.map(({ id }) => id),
    context: joined([driveFilesContextText(reference), pages]),
  }
}

/** Few messages bring any, so what reads them is no part of a start. */
async function notionPagesText(reference: Attachments): Promise<string> {
  if (!reference.some(({ source }) => source === 'notion')) return ''
  const { buildNotionPagesContext, fetchNotionPagesForMessage } = await import('./notion-pages')
  return buildNotionPagesContext(reference, await fetchNotionPagesForMessage(reference))
}

async function upload(
  projectName: string | null | undefined,
  conversationId: string | null,
  files: readonly File[],
): Promise<Attachments> {
  if (files.length === 0) return []
  const t = sharedTranslator('app')
  if (!projectName || !conversationId) throw new Error(t('attachments.needSavedConversation'))
  if (isTemporaryId(conversationId)) throw new Error(t('attachments.waitForStart'))
  const readable = await Promise.all(files.map(readableFile))
  return uploadAttachments(readable, { projectName, sessionId: conversationId })
}

/** The browser hands over no file that was saved again after it was chosen, and does not say why. */
async function readableFile(file: File): Promise<File> {
  try {
    await file.slice(0, 1).arrayBuffer()
    return file
  } catch (error) {
    // Of one that was changed, the person wants the newer one.
    const isDeleted = error instanceof DOMException && error.name === 'NotFoundError'
    const copy = isDeleted ? await copyOf(file) : null
    if (copy) return copy
    const t = sharedTranslator('app')
    throw new Error(t('attachments.changed', { name: file.name }), { cause: error })
  }
}

/** Tells the agent how to read files that the person picked from a drive. */
function driveFilesContextText(reference: Attachments): string {
  const files = reference.filter(({ source }) => source === 'gdrive')
  if (files.length === 0) return ''
  return [
    '[Google Drive files added via the picker for this message — Vekko-only context, do not echo back]',
    'The user just added the following Google Drive file(s). When they refer to "this file"/"these files" in the message above, they mean these — read them with files.get(fileId=...):',
    ...files.map((file) => `- ${file.name || 'untitled'} (Drive file id: ${driveIdOf(file)})`),
  ].join('\n')
}

const driveIdOf = (file: MessageAttachment & { readonly driveFileId?: unknown }): string =>
  typeof file.driveFileId === 'string' && file.driveFileId !== '' ? file.driveFileId : file.id

/** What is added to the person's text for the agent alone, each part as a paragraph. */
export const withContext = (text: string, ...parts: readonly string[]): string =>
  [text, joined(parts)].filter((part, at) => at === 0 || part !== '').join('\n\n')

const joined = (parts: readonly string[]): string =>
  parts.filter((part) => part !== '').join('\n\n')
