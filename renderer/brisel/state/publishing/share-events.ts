/** Tells how sharing is used: how many can open a thing, never who. */
import { isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import {
  trackArtifactAccessChanged,
  trackArtifactAccessChangeFailed,
  trackArtifactDownloaded,
  trackArtifactLinkCopied,
  trackArtifactShareOpened,
  type SharedArtifact,
} from '../../lib/analytics'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import {
  shareStateChanged,
  UNPUBLISHED,
  type ShareStateFingerprint,
} from '../../lib/sharing/fingerprint'

/** The artifact, and where the person was when they did something with it. */
export interface ShareEntry {
  readonly artifact: ArtifactRecord
  readonly entry: string
}

/**
 * The id is the artifact's uuid, else its own id, else an empty string, so an event goes out even
 * for a record that has neither. A report id handed in wins over the one on the record.
 */
const about = ({ artifact, entry }: ShareEntry, reportId = ''): SharedArtifact => ({
  artifactId: artifactUuid(artifact) || artifact.id || '',
  artifactType: artifact.type || 'unknown',
  entry,
  reportId: reportId || textOf(artifact['reportId']),
})

export const logShareOpened = (entry: ShareEntry, isShared: boolean | null): void =>
  trackArtifactShareOpened({ ...about(entry), isShared })

export const logLinkCopied = (entry: ShareEntry): void => trackArtifactLinkCopied(about(entry))

/** @param format of an export, else the file is saved as it is */
export const logDownloaded = (entry: ShareEntry, format?: string): void =>
  trackArtifactDownloaded({ ...about(entry), kind: format ? 'export' : 'file', format })

interface AccessChange {
  readonly before: ShareStateFingerprint
  readonly after: ShareStateFingerprint
  readonly reportId?: string
  readonly access?: JsonRecord
}

export function logAccessChange(entry: ShareEntry, change: AccessChange): void {
  const { before, after, reportId, access } = change
  // Saving without a real change sends no event, so the event counts changes and not presses of a
  // button.
  if (!shareStateChanged(before, after)) return
  const notify = isRecord(access?.['notify']) ? access['notify'] : {}
  // Either list may be missing. With user_ids ['a'] and no emails, flat gives ['a', undefined] and
  // the filter leaves ['a'], so notified is true. Only this yes or no goes out, not the ids or
  // addresses.
  const told = [notify['user_ids'], notify['emails']].flat().filter(Boolean)
  const notified = told.length > 0
  trackArtifactAccessChanged({ ...about(entry, reportId), before, after, notified })
}

export const logAccessChangeFailed = (entry: ShareEntry, reason: string): void =>
  trackArtifactAccessChangeFailed({ ...about(entry), reason })

export function logUnpublish(
  entry: ShareEntry,
  before: ShareStateFingerprint,
  leftLive: boolean,
): void {
  // A page that is still live after the attempt counts as a failed change with the reason
  // left_live. Otherwise it is logged as a change to UNPUBLISHED, which stays silent if the page
  // already had that state before.
  if (leftLive) logAccessChangeFailed(entry, 'left_live')
  else logAccessChange(entry, { before, after: UNPUBLISHED })
}
