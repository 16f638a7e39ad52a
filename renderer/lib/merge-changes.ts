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
