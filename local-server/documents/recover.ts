import type { DocRecord } from '../../shared/documents/document'
import { readDocument } from '../../shared/documents/read-document'
import { parseJson } from '../../shared/json'
import { readTextOf } from '../../node/files'
import type { Artifact, Artifacts } from '../store/artifacts'
import { emptyDocument, next } from './new-document'
import type { History } from './history'

/** Of a document whose file is damaged: the newest that can be read, as a version of its own. */
export function recover(artifact: Artifact, artifacts: Artifacts, history: History): DocRecord {
  const kept = firstOf(history.list(), ({ rev }) => history.read(rev))
  const written = firstOf(
    artifact.revisions.filter(({ path }) => path === artifact.file),
    (one) => readDocument(parseJson(readTextOf(artifacts.fileOfRevision(artifact, one)) ?? '')),
  )
  const found = (written?.rev ?? 0) > (kept?.rev ?? 0) ? written : kept
  const former = found ?? emptyDocument(artifact.title)
  const from = former.updated_at ?? ''
  const doc = { ...next(former, history), recovered_from: from }
  history.startAt({
    rev: doc.rev,
    at: doc.updated_at,
    by: 'user',
    ...(found && { restoredFrom: { rev: found.rev, at: from } }),
  })
  return doc
}

/** Stops at the first that there is: each one is a file to be read. */
function firstOf<T, U>(items: readonly T[], read: (item: T) => U | null): U | null {
  for (const item of items) {
    const found = read(item)
    if (found !== null) return found
  }
  return null
}
