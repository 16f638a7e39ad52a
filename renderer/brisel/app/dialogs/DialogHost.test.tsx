/*
 * Checks that a confirmation whose action fails stays open with a reason, and can be pressed again
 * until the action succeeds.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test } from 'vitest'
import { confirm } from '../../state/dialogs'
import { DialogHost } from './DialogHost'

afterEach(cleanup)

test('what could not be done is told where it was asked, also without a reason', async () => {
  render(<DialogHost />)
  const failures = [new Error(''), new Error('It is in use.')]
  const isDone = confirm({
    title: 'Delete it?',
    confirmLabel: 'Delete',
    act: async () => {
      // The first press throws an empty message, the second 'It is in use.', and the third finds
      // the list empty and succeeds.
      const failure = failures.shift()
      if (failure) throw failure
    },
    failedText: 'Delete failed.',
  })
  const press = async () => userEvent.click(await screen.findByRole('button', { name: 'Delete' }))
  await press()
  // An empty reason falls back to failedText.
  expect(await screen.findByText('Delete failed.')).toBeTruthy()
  await press()
  expect(await screen.findByText('It is in use.')).toBeTruthy()
  await press()
  expect(await isDone).toBe(true)
})
