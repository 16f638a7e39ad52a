/*
 * Drives switchSkill and useSwitched against a test server to see what happens when answers arrive
 * in another order than the presses, and when a single press fails.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { tryApi } from '../../api/testing'

const trial = tryApi()

test('of quick presses the last one counts, and a late failure of an earlier one says nothing', async () => {
  const { switchSkill, useSwitched } = await import('./switches')
  const { connectToasts } = await import('../../state/store/toasts')
  const told: unknown[] = []
  connectToasts({ add: (notice) => told.push(notice.title), close: () => {} })
  const rent = { label: 'Rent', enabled: true }
  const { result } = renderHook(() => useSwitched([rent])[0]?.enabled)
  // Will hold the answer to the press that turns the skill off, so that this request stays open
  // until the test lets it fail.
  let failFirst = () => {}
  trial.answer(({ method, body }, response) => {
    if (method === 'GET') return response.end(JSON.stringify({ skills: [rent] }))
    if (JSON.parse(body).enabled === true) return response.end('{}')
    failFirst = () => response.writeHead(500).end('{"detail":"No"}')
  })
  const off = switchSkill(rent, false)
  await waitFor(() => expect(result.current).toBe(false))
  // Makes sure the first request has arrived before the second press is made.
  await waitFor(() => expect(trial.asked).toHaveLength(1))
  const on = switchSkill(rent, true)
  await waitFor(() => expect(result.current).toBe(true))
  expect(await on).toBe(true)
  failFirst()
  // The failed press still answers false, but a later one had replaced it, so no toast appears and
  // the switch stays on.
  expect(await off).toBe(false)
  expect([told, result.current]).toEqual([[], true])

  // Here no later press follows: the failure is told, and the switch falls back to the value in
  // the record.
  trial.answerJson({ detail: 'Not now' }, 500)
  expect(await switchSkill(rent, false)).toBe(false)
  expect([told, result.current]).toEqual([['Not now'], true])
})
