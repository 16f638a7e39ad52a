/*
 * Checks which value, error and loading state `useLoad` shows as subjects and details change,
 * answers overtake each other and the server returns. The loads are mocks with a queue of results,
 * or promises that the test settles by hand. Several checks come directly after a rerender with no
 * waiting, because what the first render shows is the point.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { isServerOnline } from '../../state/store/server'
import { useLoad } from './use-load'

/** Answers what is asked for in the order that the test wants. */
function answers() {
  // Holds the resolver of each load in the order of the calls, so `answer(2, …)` settles the third
  // load even while the first two are open.
  const asked: ((value: string) => void)[] = []
  const load = () => new Promise<string>((take) => asked.push(take))
  return { load, answer: (at: number, value: string) => act(async () => asked[at]?.(value)) }
}

test('what was read stays when a later look fails, and goes with its subject', async () => {
  // The first call gives 'runs', and each later one falls back to the rejection.
  const load = vi
    .fn<() => Promise<string>>()
    .mockRejectedValue(new Error('No'))
    .mockResolvedValueOnce('runs')
  const { result, rerender } = renderHook(({ subject, key }) => useLoad(subject, key, load), {
    initialProps: { subject: 'one', key: '1' },
  })
  await waitFor(() => expect(result.current).toMatchObject({ value: 'runs', error: undefined }))
  rerender({ subject: 'one', key: '2' })
  await waitFor(() => expect(result.current.error).toBeDefined())
  expect(result.current.value).toBe('runs')
  rerender({ subject: 'two', key: '2' })
  // Checked before the second subject's load has failed: neither the value nor the error of 'one'
  // may show for a single render.
  expect(result.current).toMatchObject({ value: undefined, error: undefined, isLoading: true })
  await waitFor(() => expect(result.current.error).toBeDefined())
  expect(result.current.value).toBeUndefined()
})

test('whoever comes back to a subject sees at once what was read last', async () => {
  const seen = new Map<string, string>()
  const load = vi.fn<() => Promise<string>>().mockResolvedValueOnce('old').mockResolvedValue('new')
  // The map lives outside the hook, so it outlasts the unmount and the second mount finds 'old' in
  // it before its own load has ended.
  const show = () => renderHook(() => useLoad('one', '1', load, seen))
  const first = show()
  await waitFor(() => expect(first.result.current.value).toBe('old'))
  first.unmount()
  const second = show()
  expect(second.result.current.value).toBe('old')
  await waitFor(() => expect(second.result.current.value).toBe('new'))
})

test('an answer that was asked for earlier counts for nothing', async () => {
  const { load, answer } = answers()
  const { result, rerender } = renderHook(({ subject }) => useLoad(subject, '', load), {
    initialProps: { subject: 'one' },
  })
  // Both belong to the render for 'one' and are called after the change. `reload` goes by the
  // subject wanted now, so it starts load 2 for 'two'; `replace` compares its own subject with
  // that one and does nothing.
  const { reload, replace } = result.current
  rerender({ subject: 'two' })
  // Somebody had waited for something of the first, which is no longer shown.
  act(() => {
    void reload()
    replace('of one')
  })
  await answer(2, 'newest')
  await answer(1, 'older')
  await answer(0, 'of one')
  expect(result.current).toMatchObject({ value: 'newest', isLoading: false })
  // A look behind what shows was begun before the person changed it.
  act(() => void result.current.refresh())
  // The refresh began load 3. Replacing raises the count of begun readings, so the answer of load
  // 3 no longer matches and is not kept.
  act(() => result.current.replace('changed'))
  await answer(3, 'before the change')
  expect(result.current.value).toBe('changed')
})

test('that there is nothing is an answer, too', async () => {
  const { result } = renderHook(() => useLoad('one', '', async () => null))
  // Null is a value that was read, while undefined means that none is there yet.
  await waitFor(() => expect(result.current.value).toBeNull())
})

test('what could not be read is read when the server is back, and nobody sees it load', async () => {
  // Starts offline, so that setting it to true below is a change.
  isServerOnline.set(false)
  const load = vi
    .fn<() => Promise<string>>()
    .mockRejectedValueOnce(new Error('Away'))
    .mockResolvedValue('there')
  const { result } = renderHook(() => useLoad('one', '', load))
  await waitFor(() => expect(result.current.error).toBeDefined())
  act(() => isServerOnline.set(true))
  // Unlike `reload`, reading for the server's return leaves the known details alone, and loading
  // is judged by those.
  expect(result.current.isLoading).toBe(false)
  await waitFor(() => expect(result.current).toMatchObject({ value: 'there', error: undefined }))
})
