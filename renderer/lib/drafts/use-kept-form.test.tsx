/*
 * Mounts the hook repeatedly under one name, to check that changes outlive an unmount until they
 * are forgotten.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { useKeptForm } from './use-kept-form'

beforeEach(() => localStorage.clear())
afterEach(cleanup)

const open = (first: object) =>
  renderHook(() =>
    useKeptForm<{ name: string; text: string }>(
      'bread',
      () => ({ name: 'Bread', text: 'Rye', ...first }),
      ['text'],
    ),
  )

test('a form that its page took along is there again, with what others changed meanwhile', () => {
  const first = open({})
  expect(first.result.current.isChanged).toBe(false)
  act(() => {
    // Each change spreads over the form before it, so both survive one batch.
    first.result.current.change({ text: 'Rye, sour' })
    first.result.current.change({ name: 'Breads' })
  })
  first.unmount()

  // The step from 'Rye' to 'Rye, sour' is replayed on 'Old Rye'; the name comes from the draft.
  const second = open({ text: 'Old Rye' })
  expect(second.result.current.form).toEqual({ name: 'Breads', text: 'Old Rye, sour' })
  expect(second.result.current.isChanged).toBe(true)
  second.result.current.forget()
  second.unmount()
  expect(open({}).result.current.form).toEqual({ name: 'Bread', text: 'Rye' })
})
