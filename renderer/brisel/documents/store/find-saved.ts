import { blocksById, type DocRecord } from '../../../../shared/documents/document'
import { opsAlreadyApplied } from '../../../../shared/documents/operations/already-applied'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { blocksMarkdown } from '../../../../shared/documents/written/markdown'
import { opsOf, type Batch, type Step } from './batch'
import { inverseOf, owedAfter } from './owed'

interface Found {
  readonly isSaved: boolean
  /** What it wrote over that nobody here had seen. */
  readonly owed: readonly Step[]
}

const wordsIn = (text: string): readonly string[] => text.match(/[\p{L}\p{N}]+/gu) ?? []

/** What only the server can name shows in what is new since it was asked for. */
function isMade(op: DocOp, before: DocRecord, now: DocRecord): boolean {
  const known = blocksById(before)
  if (op.op === 'add_tab') {
    const ids = new Set(before.tabs.map(({ id }) => id))
    return now.tabs.some(({ id, title }) => title === op.title && !ids.has(id))
  }
  if (op.op === 'add_column') {
    const [was, is] = [known.get(op.table), blocksById(now).get(op.table)]
    if (was?.type !== 'table' || is?.type !== 'table') return false
    const ids = new Set(was.columns.map(({ id }) => id))
    return is.columns.some(({ id, name }) => name === op.name && !ids.has(id))
  }
  if (!('markdown' in op)) return false
  const blocks = now.tabs.flatMap((tab) => tab.blocks).filter(({ id }) => !known.has(id))
  const written = new Set(wordsIn(blocksMarkdown({ blocks })))
  const asked = wordsIn(op.markdown)
  return asked.length > 0 && asked.every((word) => written.has(word))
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
  const onto = sent?.onto
  const isSaved =
    opsAlreadyApplied(base, opsOf(steps), tab) ||
    (onto ? steps.some(({ op }) => isMade(op, onto, base)) : false)
  return { isSaved, owed: [] }
}
