/*
 * Reads one sample request in full, then spoils it in several ways to see what still counts as a
 * request.
 */
import { expect, test } from 'vitest'
import { parseRepairRequest } from './repair-request'

const message = `Address this artifact review thread.
Artifact id: a1
Repair id: r1
Selected element: h1 > em
Source path: index.html

Complete comment thread:
[{"author":{"email":"ada@example.org"},"text":"Too [long]"},{"text":""},{"author":{"name":"Bo"},"text":"Yes"}]`

test('a request for a change is told from other messages, and its thread is read', () => {
  expect(parseRepairRequest(message)).toEqual({
    artifactId: 'a1',
    repairId: 'r1',
    path: 'index.html',
    selector: 'h1 > em',
    thread: [
      { author: 'ada@example.org', text: 'Too [long]' },
      { author: 'Bo', text: 'Yes' },
    ],
  })
  // Cutting nine characters takes the closing bracket of the list. The last "]" left is the one in
  // "Too [long]", so the JSON does not parse and the thread is empty.
  const general = message.replace('h1 > em', 'General artifact feedback').slice(0, -9)
  expect(parseRepairRequest(general)).toMatchObject({ selector: '', thread: [] })
  expect(parseRepairRequest(message.replace('Repair id', 'Id'))).toBeNull()
  expect(parseRepairRequest(` ${message}`)).toBeNull()
})
