/*
 * Checks that the tip shows only while no modal is open, by rendering both on one page and
 * switching the modal on, off and on again.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { Modal } from '../../../ui'
import { isArtifactTipOpen } from '../../state/onboarding'
import { FirstArtifactTip } from './FirstArtifactTip'

test('the tip waits until no dialog covers what it points at', async () => {
  isArtifactTipOpen.set(true)
  // The anchor must be in the document and outside the rendered tree, so the test removes it
  // itself at the end.
  const anchor = document.body.appendChild(document.createElement('button'))
  const page = (isOpen: boolean) => (
    <>
      <Modal open={isOpen} ariaLabel="Settings">
        <button type="button">Computers</button>
      </Modal>
      <FirstArtifactTip anchor={anchor} isHidden={false} />
    </>
  )
  const { rerender } = render(page(true))
  expect(screen.queryByText('Got it')).toBeNull()
  rerender(page(false))
  // Waits, since the tip may appear only after a later render.
  expect(await screen.findByText('Got it')).toBeTruthy()
  rerender(page(true))
  expect(screen.queryByText('Got it')).toBeNull()
  anchor.remove()
})
