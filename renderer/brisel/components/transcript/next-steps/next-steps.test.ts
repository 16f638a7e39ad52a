/*
 * Checks which steps are offered after an answer, when none may be, and what counts as a table.
 * The exchange helper goes through finishedExchange, so the cases cover both the gate and the
 * choice.
 */
import { expect, test } from 'vitest'
import type { DisplayMessage, TurnStep } from '../../../lib/turn/types'
import { hasMarkdownTable } from './markdown-table'
import { finishedExchange, pickNextSteps } from './next-steps'

const TABLE = '| Mill | Price |\n|:--|--:|\n| Oak | 1.10 |'
/**
 * The dot after the first address and the bracket after the second are not part of them, which
 * leaves two different addresses, just enough for research.
 */
const LINKS = 'See https://mills.example/a. and (http://mills.example/b).'
const FILE = { id: 'f', name: 'prices.csv' }

const artifact = { badge: 'Artifact', status: 'completed', data: {} } as unknown as TurnStep
const question = { badge: 'AskUser', status: 'completed', data: {} } as unknown as TurnStep

function exchange(
  answer: Partial<DisplayMessage>,
  prompt: Partial<DisplayMessage> = {},
  hasEarlier = false,
) {
  const asked: DisplayMessage = { role: 'user', content: 'Compare flour prices', ...prompt }
  return finishedExchange([asked, { role: 'assistant', ...answer }], hasEarlier)
}

// The file case shows that a file outranks a table as the result kind and rules out a schedule. In
// the link case both addresses are the same once the last dot is cut, so one is left and the kind
// is other.
test.each<[string, ReturnType<typeof exchange>, string, readonly string[]]>([
  ['a table', exchange({ content: TABLE }), 'table', ['make_page', 'schedule']],
  ['links', exchange({ content: LINKS }), 'research', ['make_page', 'schedule']],
  [
    'one link twice',
    exchange({ content: 'https://mills.example https://mills.example.' }),
    'other',
    [],
  ],
  [
    'a table from a file',
    exchange({ content: TABLE }, { attachments: [FILE] }),
    'file',
    ['another_file', 'make_page'],
  ],
  ['a table later on', exchange({ content: TABLE }, {}, true), 'table', ['make_page']],
  ['a page', exchange({ content: TABLE, steps: [artifact] }), 'artifact', []],
])('after %s', (_, found, resultKind, steps) => {
  expect(found && pickNextSteps(found)).toEqual({ resultKind, steps })
})

test('nothing is offered while something is open or went wrong', () => {
  // The question has no answer in its data, so it still waits for the person.
  expect(exchange({ content: TABLE, steps: [question] })).toBeNull()
  expect(exchange({ content: `${LINKS}\n\`\`\`data-vault-form\n{}\n\`\`\`` })).toBeNull()
  expect(exchange({ content: TABLE, incompleteReason: 'user_stopped' })).toBeNull()
  expect(exchange({ content: '' })).toBeNull()
  expect(exchange({ role: 'error', content: TABLE })).toBeNull()
})

// Both lines need the same number of cells: 'a | b' has two and fails above three, and an escaped
// bar does not divide 'a \| b' at all. In the tilde case the table inside the fence is skipped and
// the one after it counts.
test.each([
  ['a | b\n--|--', true],
  ['a | b\n--|--|--', false],
  ['a\n---', false],
  ['a \\| b\n--|--', false],
  [`\`\`\`\n${TABLE}\n\`\`\``, false],
  [`~~~~\n~~~\n${TABLE}\n~~~~\n${TABLE}`, true],
  [`    a | b\n--|--`, false],
])('%j holds a table: %s', (text, holds) => {
  expect(hasMarkdownTable(text)).toBe(holds)
})
