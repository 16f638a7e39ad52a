/*
 * Plays one approval through useTaskRequests with both server calls held open, so that each state
 * in between can be looked at.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { readSession } from '../../api/coding/records/session'
import { useTaskRequests } from './use-task-requests'

afterEach(() => vi.restoreAllMocks())

test('an answered approval stays away until the tasks were read, and holds up the next one no longer than its request', async () => {
  // The promises below put their resolvers here as soon as they are made, so the test decides when
  // each call answers.
  let take: () => void = () => undefined
  let showTasks: () => void = () => undefined
  const session = readSession({ id: 'ferry' })
  vi.spyOn(codingApi, 'approve').mockReturnValue(
    new Promise((resolve) => (take = () => resolve(session))),
  )
  vi.spyOn(codingApi, 'sessions').mockReturnValue(
    new Promise((resolve) => (showTasks = () => resolve([session]))),
  )
  const { result } = renderHook(() => useTaskRequests(session))
  act(() => void result.current.decide('first', 'approve_once'))
  expect(result.current.answered).toEqual({ id: 'first', isOnItsWay: true })
  // The approval has arrived but the list is still being read: the answer stays, no longer on its
  // way.
  await act(async () => take())
  expect(result.current.answered).toEqual({ id: 'first', isOnItsWay: false })
  await act(async () => showTasks())
  expect(result.current.answered).toBeNull()
})
