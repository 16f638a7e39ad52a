/** What a person has changed on a page and not saved yet, a text each. */
import { blockSlice, type EditedSource } from '../../../lib/artifacts/html-visual-editor-document'

export interface BlockChange {
  readonly id: string
  /** What kind of text it is, as the frame tells it. */
  readonly label: string
  readonly before: string
  readonly after: string
}

/** The list after one more stroke of a key. A text that is back to what it was is no change. */
export function recordChange(
  changes: readonly BlockChange[],
  { id, label }: Pick<BlockChange, 'id' | 'label'>,
  old: EditedSource,
  now: EditedSource,
): readonly BlockChange[] {
  const after = blockSlice(now, id)
  const known = changes.find((change) => change.id === id)
  const before = known?.before ?? blockSlice(old, id)
  if (after === null || before === null || after === before) {
    return known ? changes.filter((change) => change !== known) : changes
  }
  const change = { id, label: known?.label || label, before, after }
  return known ? changes.map((one) => (one === known ? change : one)) : [...changes, change]
}

/** Those that a page that was built anew still has. */
export const survivingChanges = (
  changes: readonly BlockChange[],
  old: EditedSource,
  now: EditedSource,
): readonly BlockChange[] =>
  old.elements.length === now.elements.length
    ? changes.filter(({ id, after }) => blockSlice(now, id) === after)
    : []
