/*
 * Checks that the shown end keeps its first item while the list grows: at 600 items it still
 * starts at 400, as 200 isn't over the limit of 200, and a press makes it 300.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useLastItems } from './use-last-items'

const numbersTo = (count: number) => Array.from({ length: count }, (_, at) => at)

test.each([0, 40, 100])('a press brings 100 earlier items after %i new ones', (added) => {
  const { result, rerender } = renderHook(
    ({ count }) => useLastItems(numbersTo(count), (item) => item, 100),
    { initialProps: { count: 500 } },
  )
  rerender({ count: 500 + added })
  const before = result.current.shown.length
  expect(before).toBe(100 + added)
  act(result.current.showEarlier)
  expect(result.current.shown).toHaveLength(before + 100)
})
