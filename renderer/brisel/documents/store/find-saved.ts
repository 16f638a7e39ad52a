import type { DocRecord } from '../../../../shared/documents/document'
import { opsAlreadyApplied } from '../../../../shared/documents/operations/already-applied'
import { opsOf, type Batch, type Step } from './batch'
import { inverseOf, owedAfter } from './owed'

interface Found {
  readonly isSaved: boolean
  /** What it wrote over that nobody here had seen. */
  readonly owed: readonly Step[]
}

/**
 * Looks whether a batch was saved whose answer never came. The versions since it was sent tell
 * which of them it made, though others went on from there.
 */
export async function findSaved(
  { sent, steps: made, tab }: Batch,
  base: DocRecord,
  fetchVersion: (rev: number) => Promise<DocRecord>,
): Promise<Found> {
  const steps = sent?.steps ?? made
  let before = sent?.onto
  for (let rev = (before?.rev ?? base.rev) + 1; before && rev <= base.rev; rev += 1) {
    const version = rev === base.rev ? base : await fetchVersion(rev).catch(() => null)
    if (!version) break
    if (opsAlreadyApplied(version, opsOf(steps), tab)) {
      const undo = inverseOf({ steps, tab }, before)
      return { isSaved: true, owed: owedAfter({ steps, tab }, { undo }) }
    }
    before = version
  }
  return { isSaved: opsAlreadyApplied(base, opsOf(steps), tab), owed: [] }
}
