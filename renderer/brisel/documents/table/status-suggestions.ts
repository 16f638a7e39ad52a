import type { DocColumn } from '../../../../shared/documents/document'

/** The first row whose words stand in a column's name tells what its cells mostly say. */
const STATUS_SUGGESTIONS: readonly (readonly [RegExp, readonly string[]])[] = [
  [/status|state|progress/i, ['Not started', 'In progress', 'Blocked', 'Done']],
  [/priority|risk|severity|impact/i, ['High', 'Medium', 'Low']],
  [/decision/i, ['Proposed', 'Approved', 'Rejected']],
  [/health/i, ['On track', 'At risk', 'Off track']],
  [/result|outcome/i, ['Pass', 'Fail']],
]

/** What could be said in a column that nobody said yet. */
export function statusSuggestionsFor({ name, options = [] }: DocColumn): readonly string[] {
  const known = options.map((option) => option.name.toLowerCase())
  const [, values = []] = STATUS_SUGGESTIONS.find(([words]) => words.test(name)) ?? []
  return values.filter((value) => !known.includes(value.toLowerCase()))
}
