/*
 * Renders the collection components into a test document and checks them as a person meets them,
 * by role, label and text. The tests cover the search shortcut, the reasons for an empty
 * collection, pressing items, filters and sorting. Callbacks are mocks that change no props, so a
 * component keeps showing its first values after a press.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import '../../../lib/i18n/english'
import { CollectionContainer } from './CollectionContainer'
import { CollectionSearch, CollectionSort } from './CollectionToolbar'
import { ActiveFilterChips, CollectionFilterMenu, type FilterDescriptor } from './filters'
import { ItemActions, ListItem } from './items'

// Queries on `screen` look through the whole body, so what one test leaves behind would be found
// by the next.
afterEach(cleanup)

test('the shortcut leads to the search of the page that can be seen, and to nothing else', () => {
  // The shortcut listens on the window in the capture phase and stops the event there. A listener
  // on the body therefore hears just the presses that the shortcut let pass.
  const heard = vi.fn()
  document.body.addEventListener('keydown', heard)
  const search = (label: string) => (
    <CollectionSearch value="" onChange={() => {}} ariaLabel={label} />
  )
  // All three searches listen on the window at once. The hidden and the inert one must step back
  // by themselves, whichever stands first.
  render(
    <>
      <div hidden>{search('Hidden')}</div>
      {search('Shown')}
      <div inert>{search('Inert')}</div>
    </>,
  )
  const press = (key: string, held: object) => fireEvent.keyDown(document.body, { key, ...held })
  // Three near misses: no modifier, Shift as well, Alt as well. Each must reach the body, which
  // makes three calls.
  press('k', {})
  press('K', { metaKey: true, shiftKey: true })
  press('k', { ctrlKey: true, altKey: true })
  expect(document.activeElement).toBe(document.body)
  expect(heard).toHaveBeenCalledTimes(3)
  // The capital letter matches because the key is lowercased first. The count stays at three,
  // since this press was taken.
  press('K', { ctrlKey: true })
  expect(document.activeElement).toBe(screen.getByLabelText('Shown'))
  expect(heard).toHaveBeenCalledTimes(3)
  document.body.removeEventListener('keydown', heard)
})

test('a collection says why nothing stands there', () => {
  // Starts from three items, all shown, and overrides what a case needs. It cleans up first, so
  // that the returned text belongs to the latest render alone.
  const show = (props: Partial<Parameters<typeof CollectionContainer>[0]>) => {
    cleanup()
    render(
      <CollectionContainer total={3} shown={3} empty={{ title: 'None yet' }} {...props}>
        <p>Items</p>
      </CollectionContainer>,
    )
    return document.body.textContent
  }
  const failure = { title: 'Not to be had', onRetry: () => {} }
  expect(show({})).toBe('Items')
  // A failure does not take away items that are already there.
  expect(show({ failure })).toBe('Items')
  // With a total of 0 the collection itself is empty, so the query is not blamed for it.
  expect(show({ total: 0, shown: 0, query: 'x' })).toBe('None yet')
  expect(show({ total: 0, shown: 0, failure })).toContain('Not to be had')
  // The query is trimmed before it is quoted. One of blanks alone, as in the next case, is not
  // quoted at all.
  expect(show({ shown: 0, query: ' x ' })).toBe('No results for “x”')
  expect(show({ shown: 0, query: '  ', onClear: () => {} })).toBe('No resultsClear search')
  show({ loading: true, total: 0 })
  expect(screen.getByLabelText('Loading').getAttribute('aria-busy')).toBe('true')
})

test('a press anywhere on an item opens it, but not one on its buttons', async () => {
  const opened = vi.fn()
  const pressed = vi.fn()
  const actions = <button type="button" onClick={pressed} aria-label="More" />
  render(<ListItem title="Board" onActivate={opened} actions={actions} />)
  await userEvent.click(screen.getByRole('button', { name: 'More' }))
  // First number: openings, still 0. Second: presses of the item's own button, 1.
  expect([opened, pressed].map((fn) => fn.mock.calls.length)).toEqual([0, 1])
  await userEvent.click(screen.getByRole('button', { name: 'Board' }))
  expect(opened).toHaveBeenCalledTimes(1)
  cleanup()
  render(<ListItem title="Board" onActivate={opened} busy badges={<ItemActions />} />)
  expect(screen.getByRole('button', { name: 'Board' })).toHaveProperty('disabled', true)
})

test('filters say what they let through, and are taken back one by one or all at once', async () => {
  const onChange = vi.fn()
  const onClear = vi.fn()
  const options = [
    { value: 'all', label: 'All kinds' },
    { value: 'page', label: 'Pages' },
  ]
  const filters: readonly FilterDescriptor[] = [
    { id: 'kind', label: 'Kind', value: 'page', allValue: 'all', options, onChange },
    { id: 'mine', label: 'Mine', toggle: true, value: true, onChange },
  ]
  render(
    <>
      <CollectionFilterMenu filters={filters} />
      <ActiveFilterChips filters={filters} onClear={onClear} />
    </>,
  )
  await userEvent.click(screen.getByRole('button', { name: 'Remove Kind filter' }))
  await userEvent.click(screen.getByRole('button', { name: 'Remove Mine filter' }))
  await userEvent.click(screen.getByRole('button', { name: 'Clear' }))
  // Each filter is taken back in its own terms: the select gets its `allValue`, the toggle gets
  // false.
  expect(onChange.mock.calls).toEqual([['all'], [false]])
  expect(onClear).toHaveBeenCalledTimes(1)
  // Still two active, as the mocks left both values as they were.
  await userEvent.click(screen.getByRole('button', { name: 'Filter, 2 active' }))
  const mine = await screen.findByRole('menuitemcheckbox', { name: 'Mine' })
  expect(mine.getAttribute('aria-checked')).toBe('true')
  await userEvent.click(mine)
  expect(onChange).toHaveBeenLastCalledWith(false)
})

// `size` is not among the options, so the sort falls back to the first one, `recent`.
test('an order that is not offered any more shows as the first', () => {
  const options = [{ id: 'recent', label: 'Recent' }]
  render(<CollectionSort value="size" options={options} onChange={() => {}} />)
  expect(screen.getByRole('combobox', { name: 'Sort' }).textContent).toContain('Recent')
})
