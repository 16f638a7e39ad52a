import type { DocColumn, StatusTone } from '../../../../shared/documents/document'
import { statusTone } from '../../../../shared/documents/status'
import { saidOf } from '../../lib/records'

/** The first row whose words stand in a column's name tells what its cells mostly say. */
const STATUS_SUGGESTIONS: readonly (readonly [RegExp, readonly string[]])[] = [
  [/status|state|progress/i, ['Not started', 'In progress', 'Blocked', 'Done']],
  [/priority|risk|severity|impact/i, ['High', 'Medium', 'Low']],
  [/decision/i, ['Proposed', 'Approved', 'Rejected']],
  [/health/i, ['On track', 'At risk', 'Off track']],
  [/result|outcome/i, ['Pass', 'Fail']],
]

/** What could be said in a column that nobody said yet, in the page's language. */
export function statusSuggestionsFor({ name, options = [] }: DocColumn): readonly string[] {
  const known = options.map((option) => option.name.toLowerCase())
  const [, values = []] = STATUS_SUGGESTIONS.find(([words]) => words.test(name)) ?? []
  return values.map(saidOf).filter((value) => !known.includes(value.toLowerCase()))
}

/** Tones go by English words. What was offered in another language has the tone of its own. */
export function toneOf(value: string, stored = statusTone(value)): StatusTone {
  if (stored !== 'gray' || statusTone(value) !== 'gray') return stored
  const offered = STATUS_SUGGESTIONS.flatMap(([, values]) => values)
  const english = offered.find((word) => saidOf(word).toLowerCase() === value.toLowerCase())
  return english === undefined ? stored : statusTone(english)
}
