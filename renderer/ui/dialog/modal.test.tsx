/*
 * Checks how a dialog is left, what it is called, how large it may be, and how long the page
 * behind counts as covered. Most cases go through the `open` helper, which draws a Modal with a
 * header and a body and gives back the `onClose` mock to count calls on.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useRef } from 'react'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { useIsCovered } from '../overlay/presence'
import { Modal, type ModalProps } from './Modal'
import { ModalBody, ModalHeader } from './parts'

afterEach(cleanup)

/**
 * The mock does not close anything: `open` stays true, so a test can try one way out after another
 * on the same dialog.
 */
function open(props: Partial<ModalProps>, onClose = vi.fn()) {
  render(
    <Modal open onClose={onClose} {...props}>
      <ModalHeader title="Restore?" onClose={onClose} />
      <ModalBody>Nothing is lost.</ModalBody>
    </Modal>,
  )
  return onClose
}

/**
 * The viewport lies around the popup, so a press on it counts as one beside the dialog.
 */
const backdrop = () => document.querySelector('.modal-viewport') ?? document.body

describe('a dialog', () => {
  // The two numbers are the calls of `onClose` that Escape, and then the press, should add.
  test.each([
    ['is left by either', {}, 1, 1],
    ['may refuse Escape', { closeOnEsc: false }, 0, 1],
    ['may refuse a press beside it', { closeOnBackdrop: false }, 1, 0],
    ['may refuse both', { dismissible: false }, 0, 0],
  ])('%s', async (_, props, byKey, byPress) => {
    const closed = open(props)
    await userEvent.keyboard('{Escape}')
    expect(closed).toHaveBeenCalledTimes(byKey)
    await userEvent.click(backdrop())
    // The mock counts on from the Escape: the first row expects 1 + 1 = 2 here.
    expect(closed).toHaveBeenCalledTimes(byKey + byPress)
  })

  test('takes its name from its header, and hides the close button when it must stay', () => {
    open({ dismissible: false })
    expect(screen.getByRole('dialog', { name: 'Restore?' })).toBeTruthy()
    // The header was given an `onClose`, so it is `dismissible` alone that takes the button away.
    expect(screen.queryByRole('button', { name: 'Close' })).toBeNull()
  })

  test('has the height that is asked for, or else a greatest one', () => {
    // A given height drops the greatest height, so 200px never reaches the style. The number 320
    // turns into '320px'.
    open({ height: '300px', maxHeight: '200px', width: 320 })
    const { width, height, maxHeight } = screen.getByRole('dialog').style
    expect([width, height, maxHeight]).toEqual(['320px', '300px', ''])
  })
})

test('an overlay counts until the last one is gone', () => {
  function Pane() {
    const pane = useRef(null)
    return <p ref={pane}>{useIsCovered(pane) ? 'covered' : 'free'}</p>
  }
  const page = (first: boolean, second: boolean) => (
    <>
      <Pane />
      <Modal open={first} ariaLabel="One" />
      <Modal open={second} ariaLabel="Two" />
    </>
  )
  const { rerender } = render(page(true, true))
  expect(screen.getByText('covered')).toBeTruthy()
  // One of two closes. A plain on-and-off flag would be cleared here, although the second dialog
  // still covers the page.
  rerender(page(false, true))
  expect(screen.getByText('covered')).toBeTruthy()
  rerender(page(false, false))
  expect(screen.getByText('free')).toBeTruthy()
})
