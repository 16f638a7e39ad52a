/*
 * Checks cards, collapsible sections, progress bars and notices by what a person or a screen
 * reader meets: roles, names, keys and text. The parts are drawn for real and the keys go through
 * the focused element, so the handlers see events that bubble as they do on a page.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { Callout } from '../status/Callout'
import { ProgressBar } from '../status/progress'
import { Card } from './Card'
import { Collapsible } from './Collapsible'

// Without this, what an earlier test drew would still be there, and a search by role could find
// two matches.
afterEach(cleanup)

test('a card is pressed by Enter and the space bar, but not by keys meant for a field in it', async () => {
  const pressed = vi.fn()
  render(
    <Card onActivate={pressed}>
      <input aria-label="Name" />
    </Card>,
  )
  screen.getByRole('button').focus()
  // The focus is on the card itself, so one Enter and one space make two presses.
  await userEvent.keyboard('{Enter} ')
  expect(pressed).toHaveBeenCalledTimes(2)
  screen.getByLabelText('Name').focus()
  // These keys bubble from the input up to the card, whose handler passes over events that did not
  // start on the card itself. The count stays at 2.
  await userEvent.keyboard('a {Enter}')
  expect(pressed).toHaveBeenCalledTimes(2)
})

test('a card that is a button needs no help to be one', () => {
  render(<Card as="button" onActivate={vi.fn()} />)
  const card = screen.getByRole<HTMLButtonElement>('button')
  // The type 'button' keeps the card from submitting a form around it. Role and tabindex are left
  // to the native element.
  expect([card.type, card.hasAttribute('role'), card.hasAttribute('tabindex')]).toEqual([
    'button',
    false,
    false,
  ])
})

test('a section shows a count of none, and opens', async () => {
  render(
    <Collapsible title="Comments" meta={0}>
      None yet
    </Collapsible>,
  )
  const title = screen.getByRole('button')
  // The title and the count stand in one button, so their texts run together.
  expect(title.textContent).toBe('Comments0')
  expect(screen.queryByText('None yet')).toBeNull()
  await userEvent.click(title)
  expect(screen.getByText('None yet')).toBeTruthy()
})

test.each([
  [0.333, '33'],
  [1.5, '100'],
  [-0.2, '0'],
  [undefined, '0'],
  [Number.NaN, '0'],
])('progress of %s reads %s per cent', (value, percent) => {
  render(<ProgressBar value={value} label="Upload" />)
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe(percent)
})

test('a notice of trouble speaks up, unless its owner says how', () => {
  render(<Callout variant="danger">Cut off</Callout>)
  expect(screen.getByRole('alert').textContent).toBe('Cut off')
  // The hook clears up only after the whole test, so the first notice is taken away here before
  // the second is drawn.
  cleanup()
  render(
    <Callout variant="warning" role="note" icon={null}>
      Low
    </Callout>,
  )
  expect(screen.getByRole('note').querySelector('svg')).toBeNull()
})
