/*
 * Presses and tabs through a drawn SegmentedControl to check what it reports and where the focus
 * comes in.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { SegmentedControl } from './SegmentedControl'

afterEach(cleanup)

test('one option is always chosen: pressing it again says nothing', async () => {
  const chosen = vi.fn()
  const options = [
    { value: 'light', label: 'Light' },
    { value: 'dark', title: 'Dark theme' },
  ]
  render(
    <SegmentedControl aria-label="Theme" value="light" options={options} onValueChange={chosen} />,
  )
  // The value stays 'light' throughout, since the mock hands no new one back.
  await userEvent.click(screen.getByRole('radio', { name: 'Light', checked: true }))
  expect(chosen).not.toHaveBeenCalled()
  // This option has no label, so it is found by the name that its `title` gives.
  await userEvent.click(screen.getByRole('radio', { name: 'Dark theme', checked: false }))
  expect(chosen.mock.calls).toEqual([['dark']])
})

test('the Tab key leads to the chosen option', async () => {
  // The second option is the chosen one, so a Tab that simply went to the first would fail.
  const options = ['Light', 'Dark'].map((label) => ({ value: label, label }))
  render(<SegmentedControl aria-label="Theme" value="Dark" options={options} />)
  await userEvent.tab()
  expect(document.activeElement?.textContent).toBe('Dark')
})
