/** Somebody enters things in two views of a page, and each view writes down all that it knows. */
import { asList, asRecord, isRecord, parseJson, textOf } from '../../../shared/json'

type Entries = ReadonlyMap<string, unknown>
type List = readonly unknown[]

const isSame = (one: unknown, other: unknown): boolean =>
  JSON.stringify(one) === JSON.stringify(other)

const idOf = (entry: unknown): string => (isRecord(entry) ? textOf(entry['id']) : '')

/** How to tell the entries of these lists from each other. */
function naming(lists: readonly List[]): (entry: unknown, at: number) => string {
  if (lists.every((list) => list.every(idOf))) return idOf
  // Where none was added, each may belong to its place, as in a plan of the week.
  const isFixed = new Set(lists.map(({ length }) => length)).size === 1
  return isFixed ? (_, at) => String(at) : (entry) => JSON.stringify(entry)
}

function joinLists(before: List, theirs: List, mine: List): List {
  const nameOf = naming([before, theirs, mine])
  const entriesOf = (list: List): Entries =>
    new Map(list.map((entry, at) => [nameOf(entry, at), entry]))
  const [other, own] = [entriesOf(theirs), entriesOf(mine)]
  // Nothing tells twins apart.
  if (other.size < theirs.length || own.size < mine.length) return mine
  return joinEntries(entriesOf(before), other, own).map(([, entry]) => entry)
}

const fieldsOf = (value: unknown): Entries => new Map(Object.entries(asRecord(value)))

function joinEntries(before: Entries, theirs: Entries, mine: Entries): [string, unknown][] {
  const own = [...mine.keys()]
  const shared = own.findIndex((name) => theirs.has(name))
  // What is new may stand at the top.
  const names = new Set([...own.slice(0, Math.max(shared, 0)), ...theirs.keys(), ...own])
  return [...names].flatMap((name) => {
    const entry = join(before.get(name), theirs.get(name), mine.get(name))
    return entry === undefined ? [] : [[name, entry]]
  })
}

/** Of what both have changed, mine counts. */
function join(before: unknown, theirs: unknown, mine: unknown): unknown {
  if (isSame(theirs, before)) return mine
  if (isSame(mine, before)) return theirs
  if (Array.isArray(theirs) && Array.isArray(mine)) return joinLists(asList(before), theirs, mine)
  if (!isRecord(theirs) || !isRecord(mine)) return mine
  return Object.fromEntries(joinEntries(fieldsOf(before), fieldsOf(theirs), fieldsOf(mine)))
}

/**
 * What a view writes that has last read `before`, while another one wrote something else: what was entered in
 * either stays, where it is a list or the like.
 */
export function joinWritten(before: string | null, theirs: string, mine: string): string {
  if (mine === before) return theirs
  const [other, own] = [parseJson(theirs), parseJson(mine)]
  if (other === undefined || own === undefined) return mine
  return JSON.stringify(join(parseJson(before ?? ''), other, own))
}
