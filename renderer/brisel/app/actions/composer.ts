/** What the composers can do besides sending. Each is known by the key of its draft. */
import { useSyncExternalStore } from 'react'
import { subscribeDraftAttachments } from '../../../lib/composer-attachments'
import { deleteAttachment } from '../../api/attachments'
import { randomText } from '../../lib/random-text'
import type { ConnectionRef, MessageAttachment } from '../../lib/turn/types'
import { composerAttachments, dropAttachments, returnAttachments } from '../store/composer'

/**
 * React compares snapshots by identity, so composerAttachments has to return the same array until
 * the draft changes.
 */
export const useComposerAttachments = (key: string): readonly MessageAttachment[] =>
  useSyncExternalStore(subscribeDraftAttachments, () => composerAttachments(key))

/** The files are uploaded when the message is sent. */
export const attachFiles = (key: string, files: readonly File[]): void =>
  returnAttachments(
    key,
    files.map((file) => ({
      id: `local-${Date.now()}-${randomText(9)}`,
      source: 'file',
      pendingFile: file,
      name: file.name,
      mime: file.type,
      size: file.size,
    })),
  )

/**
 * Typed as unknown so that `includes` accepts whatever source an attachment has.
 */
const PICKED_ELSEWHERE: readonly unknown[] = ['gdrive', 'notion']

/**
 * The file leaves the draft first, and a failed deletion on the server is ignored. The server is
 * asked only for stored files: one with a pendingFile isn't uploaded yet, and one picked elsewhere
 * is merely dropped.
 */
export function removeAttachment(key: string, id: string): void {
  const gone = composerAttachments(key).find((one) => one.id === id)
  if (!gone) return
  dropAttachments(key, [gone])
  const isStored = !gone.pendingFile && !PICKED_ELSEWHERE.includes(gone.source)
  if (isStored) void deleteAttachment(id).catch(() => undefined)
}

/** Switches a connection off or on again. */
export const toggleConnection = (
  disabled: readonly ConnectionRef[],
  { engine, name }: ConnectionRef,
): readonly ConnectionRef[] => {
  // Engine and name must both match. If filtering shortened the list, the connection was off and
  // is now on; if the length is unchanged, it is appended. The given list isn't altered.
  const others = disabled.filter((one) => one.engine !== engine || one.name !== name)
  return others.length < disabled.length ? others : [...disabled, { engine, name }]
}
