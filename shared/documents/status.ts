import { cellText } from './cells'
import { columnRules } from './column-kinds'
import type { DocColumn, DocTable, StatusTone } from './document'

/** Read in this order: a value that fits two lists gets the tone of the first. */
const TONES: readonly (readonly [StatusTone, readonly string[]])[] = [
  [
    'green',
    [
      'done',
      'complete',
      'completed',
      'shipped',
      'live',
      'yes',
      'pass',
      'passed',
      'approved',
      'on track',
      'healthy',
      'resolved',
      'won',
      'low',
      'recommended',
      'selected',
      'accepted',
      'go',
    ],
  ],
  ['blue', ['in progress', 'active', 'doing', 'ongoing', 'building', 'started', 'open']],
  [
    'red',
    [
      'blocked',
      'at risk',
      'off track',
      'fail',
      'failed',
      'no',
      'rejected',
      'high',
      'critical',
      'overdue',
      'lost',
      'cancelled',
      'canceled',
    ],
  ],
  [
    'yellow',
    [
      'review',
      'in review',
      'pending',
      'waiting',
      'medium',
      'paused',
      'on hold',
      'partial',
      'needs work',
      'maybe',
      'draft',
      'shortlisted',
      'at review',
    ],
  ],
  [
    'gray',
    ['not started', 'todo', 'to do', 'planned', 'backlog', 'n/a', 'none', 'idea', 'proposed'],
  ],
]

/** Shorter phrases stand within too many other words. */
const LONG_ENOUGH_WITHIN = 4

/** Whether a word is one that people put on the state of things. */
export const isStatusWord = (word: string): boolean =>
  TONES.some(([, phrases]) => phrases.includes(word.trim().toLowerCase()))

export function statusTone(word: string): StatusTone {
  const value = word.trim().toLowerCase()
  const whole = TONES.find(([, phrases]) => phrases.includes(value))
  const within = () =>
    TONES.find(([, phrases]) =>
      phrases.some((phrase) => phrase.length >= LONG_ENOUGH_WITHIN && value.includes(phrase)),
    )
  return (whole ?? within())?.[0] ?? 'gray'
}

function withValuesAsOptions(column: DocColumn, table: DocTable): DocColumn {
  if (!columnRules(column.kind).hasOptions) return column
  const options = [...(column.options ?? [])]
  const known = new Set(options.map(({ name }) => name.toLowerCase()))
  // Thousands of rows hold a handful of values.
  for (const value of new Set(table.rows.map(({ cells }) => cellText(cells, column.id)))) {
    const name = value.trim()
    if (name === '' || known.has(name.toLowerCase())) continue
    known.add(name.toLowerCase())
    options.push({ name, tone: statusTone(name) })
  }
  return options.length === column.options?.length ? column : { ...column, options }
}

/** Offers every value that stands in a status column as one of its options. */
export function syncStatusOptions(table: DocTable): DocTable {
  const columns = table.columns.map((column) => withValuesAsOptions(column, table))
  const isSame = columns.every((column, at) => column === table.columns[at])
  return isSame ? table : { ...table, columns }
}
