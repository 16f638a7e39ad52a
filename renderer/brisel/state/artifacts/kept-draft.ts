/** Changes to an artifact's source that are not saved yet: they outlast a page that goes without asking. */
import { isRecord, textOf } from '../../../../shared/json'
import { lastingRecord } from '../../../lib/organization/organization-storage'

export interface KeptDraft {
  readonly content: string
  /** The version that it was made from. */
  readonly revisionId: string
}

const recordOf = (artifactId: string) => lastingRecord(`brisel.artifactDraft.${artifactId}`)

export function readKeptDraft(artifactId: string): KeptDraft | null {
  const draft = recordOf(artifactId).read('draft')
  if (!isRecord(draft) || typeof draft['content'] !== 'string') return null
  return { content: draft['content'], revisionId: textOf(draft['revisionId']) }
}

export const keepDraft = (artifactId: string, draft: KeptDraft): void =>
  void recordOf(artifactId).write({ draft: { ...draft } })

export const dropKeptDraft = (artifactId: string): void => recordOf(artifactId).remove()
