/*
 * Runs the update journal on a real file in a temporary folder, with a clock that the test moves
 * by hand, so leases run out without waiting. A table then checks how results of a server update
 * are turned into journal records.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createUpdateJournal, serverOutcomeRecord } from './update-journal'

function open() {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-journal-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const clock = { now: 1_000_000 }
  // The folder 'new' does not exist yet, so the first record has to create it.
  const file = join(folder, 'new', 'update-journal.json')
  return { file, clock, journal: createUpdateJournal(file, () => clock.now) }
}

const outcome = { channel: 'ui', phase: 'applied', trigger: 'boot' } as const

test('gives each entry to one page at a time, until one has reported it', () => {
  const { journal, clock, file } = open()
  expect(journal.drain()).toEqual([])
  journal.record({ ...outcome, to: '1' })
  journal.record({ ...outcome, to: '2' })
  const entries = journal.drain()
  expect(entries.map(({ to }) => to)).toEqual(['1', '2'])
  expect(entries[0]).toMatchObject({ at: '1970-01-01T00:16:40.000Z', id: expect.any(String) })
  expect(entries[0]).not.toHaveProperty('leasedAt')
  // One millisecond short of the 60,000 that a lease lasts, so both entries are still held.
  clock.now += 59_999
  expect(journal.drain()).toEqual([])
  // Removes the first entry; the 7 matches no id and does no harm.
  journal.ack([entries[0]?.id, 7])
  // Now exactly 60,000 have passed, which ends the lease of the entry that is left.
  clock.now += 1
  expect(journal.drain()).toEqual([entries[1]])
  journal.ack('nonsense')
  expect(JSON.parse(readFileSync(file, 'utf8'))).toHaveLength(1)
})

test('keeps the last 200 entries, and starts anew where the file is damaged', () => {
  const { journal, file } = open()
  // Counts from 0 to 200, which makes 201 records, so '0' is pushed out and '1' comes first.
  for (let entry = 0; entry <= 200; entry += 1) journal.record({ ...outcome, to: String(entry) })
  const entries = journal.drain()
  expect([entries.length, entries[0]?.to]).toEqual([200, '1'])
  // Valid JSON, but a lone object without the required fields, so no entry comes of it.
  writeFileSync(file, '{"id": "x"}')
  expect(journal.drain()).toEqual([])
  journal.record(outcome)
  expect(journal.drain()).toHaveLength(1)
})

const commit = 'a'.repeat(40)
test.each([
  [{ updated: false }, null],
  [
    { updated: true, previousVersion: commit },
    { phase: 'applied', from: 'aaaaaaa', to: null },
  ],
  [
    { updated: true, repair: true },
    { phase: 'repaired', repair: true },
  ],
  [
    { updated: false, error: 'uv not found' },
    { phase: 'failed', errorCode: 'uv-missing' },
  ],
  [
    { updated: false, error: 'disk full' },
    { phase: 'failed', errorCode: 'install' },
  ],
  [
    { updated: false, error: 'x', outcome: 'rolled-back' },
    { phase: 'rolled-back', errorCode: 'health-check' },
  ],
  [
    { updated: false, error: 'x', outcome: 'restore-failed' },
    { phase: 'failed', errorCode: 'restore-failed' },
  ],
] as const)('tells %j as %j', (result, told) => {
  // Only the listed keys are compared; null stands for a result that is not worth an entry.
  const record = serverOutcomeRecord(result, { trigger: 'boot', durationMs: 1 })
  if (told) expect(record).toMatchObject(told)
  else expect(record).toBeNull()
})
