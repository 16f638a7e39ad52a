/*
 * Checks that the tab stop keeps its place in the list: after b goes, c moves up to index 1 and
 * gets it, and once c is gone too, the last row does.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useRovingRows } from './use-roving-rows'

test('when a row is deleted, the keys go on with the one that takes its place', () => {
  const rowsOf = (ids: string) => Array.from(ids, (id) => ({ id }))
  const { result, rerender } = renderHook((ids: string) => useRovingRows(rowsOf(ids), 'a'), {
    initialProps: 'abc',
  })
  expect(result.current.tabStop).toBe('a')
  act(() => result.current.onFocusRow('b'))
  rerender('ac')
  expect(result.current.tabStop).toBe('c')
  rerender('a')
  expect(result.current.tabStop).toBe('a')
})
