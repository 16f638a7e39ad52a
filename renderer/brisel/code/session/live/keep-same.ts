import { deepEqualJson } from '../../../../../shared/deep-equal'

/** What is held already, where the server tells the same again: then nothing is drawn anew. */
export const keepSame = <Value>(held: Value, told: Value): Value =>
  deepEqualJson(held, told) ? held : told

/** The same for a list, of which one entry may change while the others stay what they are. */
export function keepEach<Item extends { readonly id: string }>(
  held: readonly Item[],
  told: readonly Item[],
): readonly Item[] {
  const known = new Map(held.map((item) => [item.id, item]))
  const next = told.map((item) => keepSame(known.get(item.id) ?? item, item))
  const isSame = next.length === held.length && next.every((item, at) => item === held[at])
  return isSame ? held : next
}
