/**
 * What a person changed of something goes onto how that stands now. Whoever reads it, changes it and writes it
 * back is one of several writers: the agent is always another.
 */
import { mergeText } from './merge-text'

/** @param now empty where the text is gone: then what was written stands alone */
export const mergeWritten = (from: string, now: string, written: string): string =>
  now.trim() === '' ? written : mergeText(from, now, written)

const isSame = (one: unknown, other: unknown): boolean =>
  JSON.stringify(one) === JSON.stringify(other)

/** @param texts fields that people write in: what two hands wrote there is joined word by word */
export function mergeFields<Form extends object>(
  [from, now, written]: readonly [from: Form, now: Form, written: Form],
  texts: readonly (keyof Form)[],
): Form {
  const merged = { ...now, ...written }
  for (const key of Object.keys(merged) as (keyof Form)[]) {
    const [was, is, mine] = [from[key], now[key], written[key]]
    if (isSame(was, mine)) merged[key] = is
    else if (texts.includes(key) && typeof is === 'string' && typeof mine === 'string') {
      merged[key] = mergeWritten(String(was ?? ''), is, mine) as Form[typeof key]
    }
  }
  return merged
}

/** Entries that a person added, changed or took away, in a list that may have others by now. */
export function mergeEntries<Entry>(
  [from, now, written]: readonly (readonly Entry[])[],
  nameOf: (entry: Entry) => string,
): readonly Entry[] {
  const [before, newest, mine] = [from, now, written].map(
    (entries = []) => new Map(entries.map((entry) => [nameOf(entry), entry])),
  )
  const kept = [...(mine ?? [])].flatMap(([name, entry]): readonly Entry[] => {
    const other = newest?.get(name)
    if (!isSame(before?.get(name), entry)) return [entry]
    return other === undefined ? [] : [other]
  })
  const added = [...(newest ?? [])].filter(([name]) => !before?.has(name) && !mine?.has(name))
  return [...kept, ...added.map(([, entry]) => entry)]
}
