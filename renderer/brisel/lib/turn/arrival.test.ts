/*
 * Checks how sent messages are recognised in a history, first by their local keys and, where those
 * are missing, by equal text and a time that is not too early.
 */
import { expect, test } from 'vitest'
import { keysIn, withOwnKeys } from './arrival'
import type { AddonStep, DisplayMessage } from './types'

test('a message that joined a turn has arrived once it was read', () => {
  const step = (local_key: string, state: string) =>
    ({ badge: 'Addon', data: { local_key, state } }) as AddonStep
  const steps = [step('read', 'read'), step('returned', 'returned'), step('saved', 'saved')]
  const history: readonly DisplayMessage[] = [
    { role: 'user', id: '1', local_key: 'asked' },
    { role: 'assistant', id: '2', steps },
  ]
  expect([...keysIn(history)]).toEqual(['asked', 'read', 'saved'])
})

test('where a server keeps no names, a message is known by its words and its time', () => {
  const sentAt = Date.parse('2026-01-02T12:00:00Z')
  const at = (createdAt: string, local_key?: string): DisplayMessage => ({
    role: 'user',
    content: 'Thanks',
    createdAt,
    ...(local_key && { local_key }),
  })
  const keysOf = (...history: readonly DisplayMessage[]) =>
    withOwnKeys(history, [{ id: 'mine', text: 'Thanks', sentAt }]).map((row) => row.local_key)
  const [before, after] = ['2026-01-02T11:00:00Z', '2026-01-02T12:00:01Z']
  // The first row is an hour older than the sent message, far beyond the two seconds of tolerance.
  // The second takes the name and uses it up, so the equal third row stays unnamed.
  expect(keysOf(at(before), at(after), at(after))).toEqual([undefined, 'mine', undefined])
  // A name already present in the history is not given out again.
  expect(keysOf(at(after), at(after, 'mine'))).toEqual([undefined, 'mine'])
  expect(keysOf(at(after, 'another'))).toEqual(['another'])
})
