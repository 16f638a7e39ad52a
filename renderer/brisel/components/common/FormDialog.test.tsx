/*
 * Checks that a refused submit from a text field gives the focus back to that field, so that a
 * second Enter submits again. A small form wires useAct to FormDialog, and the stubbed send
 * rejects with a different message each time.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { useAct } from '../../../lib/use-act'
import { Input } from '../../../ui'
import { FormDialog } from './FormDialog'

afterEach(cleanup)

function Form({ send }: { readonly send: () => Promise<unknown> }) {
  const { isBusy, error, run } = useAct()
  const submit = () => run(send, 'Refused')
  return (
    <FormDialog
      open
      title="Bread"
      isBusy={isBusy}
      error={error}
      cancelLabel="Cancel"
      onClose={() => undefined}
      submitLabel="Bake"
      onSubmit={submit}
    >
      <Input aria-label="Flour" onKeyDown={({ key }) => key === 'Enter' && void submit()} />
    </FormDialog>
  )
}

test('who is refused is back in the field, and can try again', async () => {
  // As browsers answer by now.
  Element.prototype.scrollIntoView = () => Promise.resolve()
  const send = vi.fn(() => Promise.reject(new Error('No flour')))
  render(<Form send={send} />)
  const field = screen.getByLabelText('Flour')
  // The closing Enter submits through the field's own key handler, not through the Bake button.
  await userEvent.type(field, 'Rye{Enter}')
  await screen.findByText('No flour')
  expect(document.activeElement).toBe(field)
  // A new message proves that the second answer arrived: waiting for the old one could succeed on
  // text still shown from the first.
  send.mockRejectedValueOnce(new Error('No yeast'))
  await userEvent.keyboard('{Enter}')
  await screen.findByText('No yeast')
  expect(screen.queryByText('No flour')).toBeNull()
})
