/*
 * Checks, through the drawn button, that choosing the browser for a connection switches it on
 * again for the task. Settings, browser status and task live in shared stores, so they are set
 * before the component is drawn.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { readForm } from '../../lib/data-vault/form'
import { browseStatus } from '../../state/browser/offer'
import { settings } from '../../state/data/settings'
import { findTask, putTaskFirst } from '../../state/store/tasks'
import { BrowserInstead } from './BrowserInstead'

test('whoever would rather use the browser has it in a task where it was off', () => {
  settings.set({ ...settings.get(), browserEnabled: true })
  browseStatus.set({ record: { available: true }, hasFailed: false })
  // The task starts with the browser off, so the false at the end must come from the click.
  putTaskFirst({ id: 't', title: 'Orders', messages: [], browserOff: true })
  const form = readForm({ _connector_id: 'airtable' })
  render(<BrowserInstead conversationId="t" form={form} busy={false} />)
  fireEvent.click(screen.getByText('Use the browser instead'))
  expect(findTask('t')?.browserOff).toBe(false)
})
