/*
 * Drives Select and Combobox as a person would, by role, pointer and keyboard, and checks what
 * they show and report. The select cases share one list that mixes choices, a line, a group and
 * skipped entries; the combobox cases have groups of their own. Rows are awaited with find or
 * waitFor, since they need not be there right after a press.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { Combobox, type ComboboxGroup } from './Combobox'
import { flattenSelectOptions } from './options'
import { Select } from './Select'

afterEach(() => {
  cleanup()
  // Puts back the real document.activeElement that pressInto replaces; otherwise later tests would
  // still find the focus in a frame.
  vi.restoreAllMocks()
})

/** All that the page hears of a press inside a frame. */
function pressInto(frame: HTMLElement): void {
  // This comes before the blur, so that whoever hears the blur and asks for the active element
  // already finds the frame.
  vi.spyOn(document, 'activeElement', 'get').mockReturnValue(frame)
  window.dispatchEvent(new Event('blur'))
}

/**
 * One entry of every kind: false and null are skipped, the line has no value, and the group is
 * entered. "Low" has a trigger label, which wins over its label, while "High" falls back to its
 * label.
 */
const options = [
  false as const,
  { value: 'low', label: 'Low', triggerLabel: 'Low effort' },
  { separator: true },
  { group: 'Slow', options: [{ value: 'high', label: 'High' }, null] },
]

test('the options of a select are read in order, through its groups', () => {
  expect(flattenSelectOptions(options)).toEqual([
    { value: 'low', label: 'Low effort' },
    { value: 'high', label: 'High' },
  ])
})

describe('a select', () => {
  test('shows what is chosen, and the choice as its list words it', async () => {
    const chosen = vi.fn()
    render(<Select ariaLabel="Effort" value="low" options={options} onValueChange={chosen} />)
    const trigger = screen.getByRole('combobox', { name: 'Effort' })
    expect(trigger.textContent).toContain('Low effort')
    // The attribute holds a single id here, as the test passes no description of its own, so it
    // can be looked up as it is.
    expect(
      document.getElementById(trigger.getAttribute('aria-describedby') ?? '')?.textContent,
    ).toBe('Selected: Low effort')
    await userEvent.click(trigger)
    await userEvent.click(await screen.findByRole('option', { name: 'High' }))
    // Comparing the whole list of calls also fails on a second call or an extra argument.
    expect(chosen.mock.calls).toEqual([['high']])
  })

  test('with a value that is no option shows its placeholder', () => {
    render(<Select ariaLabel="Effort" value="gone" options={options} />)
    const trigger = screen.getByRole('combobox', { name: 'Effort' })
    expect(trigger.textContent).toBe('Select…')
    expect(trigger.hasAttribute('aria-describedby')).toBe(false)
  })

  test('closes and says why when a frame takes the focus', async () => {
    const changes = vi.fn()
    render(
      <>
        <Select
          ariaLabel="Effort"
          options={options}
          onOpenChange={(open, { reason }) => changes(open, reason)}
        />
        <iframe title="Preview" />
      </>,
    )
    await userEvent.click(screen.getByRole('combobox'))
    // The list must be open first, or there would be nothing for the frame to close.
    await screen.findByRole('listbox')
    pressInto(screen.getByTitle('Preview'))
    // Only the last call counts, because opening may report a change too.
    await waitFor(() => expect(changes).toHaveBeenLastCalledWith(false, 'frame-focus'))
    expect(screen.queryByRole('option')).toBeNull()
  })
})

describe('a combobox', () => {
  // The value "x-9" shares nothing with its label "Marten", so a search that finds it must have
  // read the value.
  const groups: readonly ComboboxGroup[] = [
    {
      key: 'hosted',
      name: 'Hosted',
      items: [
        { value: 'sable-2', label: 'Sable 2' },
        { value: 'x-9', label: 'Marten', note: 'new' },
      ],
    },
  ]

  test('finds rows by their words and by their values, and says when there are none', async () => {
    const chosen = vi.fn()
    render(<Combobox ariaLabel="Model" value="" groups={groups} onValueChange={chosen} />)
    await userEvent.click(screen.getByRole('combobox', { name: 'Model' }))
    const search = await screen.findByPlaceholderText('Search')
    await userEvent.type(search, 'nothing like it')
    expect(screen.getByText('No results')).toBeTruthy()
    await userEvent.clear(search)
    // In capitals, while the value is in small letters: case must not matter.
    await userEvent.type(search, 'X-9')
    await waitFor(() =>
      expect(screen.getAllByRole('option').map((row) => row.textContent)).toEqual(['Marten (new)']),
    )
    // No arrow key comes before it, so the row that is left must already be highlighted.
    await userEvent.keyboard('{Enter}')
    expect(chosen.mock.calls).toEqual([['x-9']])
  })

  test('still shows a value that no item stands for', () => {
    render(<Combobox ariaLabel="Model" value="elsewhere" groups={groups} />)
    expect(screen.getByRole('combobox').textContent).toContain('elsewhere')
  })
})
