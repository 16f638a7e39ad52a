/*
 * Checks shortcut glyphs, the menu and the action bar through what a person would find on the
 * page. The menu is tried in its three forms: opening by itself, held open by an owner, and
 * standing at a point without a trigger. The action bar is judged mostly by the class names of its
 * buttons, in page order.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { type ComponentProps, useState } from 'react'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { formatShortcut } from '../button/Kbd'
import { ActionBar } from './ActionBar'
import { Menu } from './Menu'

// Restoring matters beyond tidiness: a faked activeElement left in place would mislead the focus
// handling in later tests.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/** All that the page hears of a press inside a frame. */
function pressInto(frame: HTMLElement): void {
  // The fake has to be in place before the blur, so that whoever hears the event and looks for the
  // focus finds the frame.
  vi.spyOn(document, 'activeElement', 'get').mockReturnValue(frame)
  window.dispatchEvent(new Event('blur'))
}

// Names without a glyph stay readable text, and the plus signs vanish.
test.each([
  ['Meta+Enter', '⌘↵'],
  ['Control+Shift+K', 'Ctrl⇧K'],
  ['Alt+Tab', '⌥Tab'],
  ['Escape', 'Esc'],
  ['', ''],
])('the shortcut "%s" reads "%s"', (shortcut, glyphs) => {
  expect(formatShortcut(shortcut)).toBe(glyphs)
})

describe('a menu', () => {
  // Two skipped entries, a heading and a line come first, so a test that counts menu items sees
  // whether only the last two become rows.
  const rows = (pressed: () => void) => [
    false as const,
    null,
    { heading: 'File' },
    { separator: true },
    { label: 'Rename', onClick: pressed },
    { label: 'Mark', onClick: pressed, keepOpen: true },
  ]

  test('opens by its trigger, shows real rows alone and closes after one is pressed', async () => {
    const pressed = vi.fn()
    render(<Menu trigger={<button type="button">More</button>} items={rows(pressed)} />)
    await userEvent.click(screen.getByText('More'))
    const shown = await screen.findAllByRole('menuitem')
    expect(shown.map((row) => row.textContent)).toEqual(['Rename', 'Mark'])
    // Mark keeps the menu open, which is why Rename can still be pressed afterwards without
    // opening it again.
    await userEvent.click(screen.getByText('Mark'))
    expect(screen.getByText('Mark')).toBeTruthy()
    await userEvent.click(screen.getByText('Rename'))
    await waitFor(() => expect(screen.queryByRole('menuitem')).toBeNull())
    // One call from Mark and one from Rename.
    expect(pressed).toHaveBeenCalledTimes(2)
  })

  test('in its owner’s hands tells why it closes, also when a frame takes the focus', async () => {
    const changes = vi.fn()
    const closed = vi.fn()
    // Holds the open state as a real caller would; with a fixed value the menu would stay open
    // whatever it reported.
    function Owner() {
      const [open, setOpen] = useState(true)
      return (
        <Menu
          trigger={<button type="button">More</button>}
          items={rows(vi.fn())}
          open={open}
          onClose={closed}
          onOpenChange={(next, { reason }) => {
            changes(next, reason)
            setOpen(next)
          }}
        />
      )
    }
    render(
      <>
        <Owner />
        <iframe title="Preview" />
      </>,
    )
    pressInto(screen.getByTitle('Preview'))
    await waitFor(() => expect(changes).toHaveBeenCalledWith(false, 'frame-focus'))
    // With a trigger and an owner, a close is reported through onOpenChange and then once through
    // onClose.
    expect(closed).toHaveBeenCalledOnce()
  })

  test('at a point closes on Escape and after a row, but not after one that keeps it', async () => {
    const closed = vi.fn()
    // There is no trigger and open stays true, so the menu remains on the page however often it
    // asks to be closed.
    render(<Menu open anchor={{ x: 10, y: 10 }} items={rows(vi.fn())} onClose={closed} />)
    await userEvent.click(screen.getByText('Mark'))
    expect(closed).not.toHaveBeenCalled()
    await userEvent.click(screen.getByText('Rename'))
    // Exactly one: the row calls onClose directly, and the toolkit's own change adds no second
    // call for a menu without a trigger.
    expect(closed).toHaveBeenCalledTimes(1)
    await userEvent.keyboard('{Escape}')
    // The menu is still drawn after Rename, so Escape reaches it and brings the count from one to
    // two.
    expect(closed).toHaveBeenCalledTimes(2)
  })
})

describe('an action bar', () => {
  const action = { label: 'One' }
  // The menu's trigger is a button as well, so it appears in this list after the actions.
  const looks = (props: ComponentProps<typeof ActionBar>) => {
    render(<ActionBar {...props} />)
    return screen.queryAllByRole('button').map((button) => button.className)
  }

  // The lone secondary is subtle but turns default, plain "btn sm", once a tertiary joins it. An
  // overflow of skipped entries alone must give no button at all.
  test.each([
    ['nothing at all', { overflow: [null, false] as const }, []],
    ['a lone second action, quietly', { secondary: action }, ['btn subtle sm']],
    [
      'three, the weightiest last',
      { primary: action, secondary: action, tertiary: action },
      ['btn subtle sm', 'btn sm', 'btn primary sm'],
    ],
    [
      'what destroys, in red',
      { primary: { ...action, tone: 'danger' }, tertiary: { ...action, tone: 'danger' } } as const,
      ['btn danger sm', 'btn danger-solid sm'],
    ],
    ['the rest in a menu', { overflow: [{ label: 'Two' }] }, ['btn subtle sm icon']],
  ])('shows %s', (_, props, expected) => {
    expect(looks(props)).toEqual(expected)
  })

  test('tells that an action is busy and takes no second press', async () => {
    const pressed = vi.fn()
    render(<ActionBar primary={{ label: 'Save', busy: true, onClick: pressed }} />)
    const save = screen.getByRole('button', { name: 'Save' })
    expect(save.getAttribute('aria-busy')).toBe('true')
    await userEvent.click(save)
    // Busy is set without disabled here, so the press has to be held back by the busy state
    // itself.
    expect(pressed).not.toHaveBeenCalled()
  })
})
