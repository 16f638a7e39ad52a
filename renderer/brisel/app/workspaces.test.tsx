/*
 * Renders the whole frame on a simulated desktop host and checks two promises: a hidden workspace
 * keeps its elements until code mode is switched off, and shortcuts rest while a dialog is open.
 * The stores are real and live as long as the module, so what one test leaves in them is there for
 * the next.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type * as platform from '../../platform/host'
import { setCodeModeEnabled } from '../lib/settings/code-mode-preference'
import { confirm } from '../state/dialogs'
import { changeWorkspace, navigateTo, watchCodeMode } from '../state/navigation'
import { selection } from '../state/store/selection'
import { Frame } from './Frame'

vi.mock('../../platform/host', async (original) => {
  const real = await original<typeof platform>()
  return { ...real, host: { ...real.host, isDesktop: true, codeModeAvailable: true } }
})

afterEach(cleanup)

test('a workspace waits as it was left while another one shows, until it is switched off', async () => {
  vi.stubGlobal('innerWidth', 1200)
  const endWatch = watchCodeMode()
  render(<Frame />)
  // Compared by identity below: the same `main` element must come back, not a new one that looks
  // alike.
  const shown = () => document.querySelector('main:not([hidden])')
  const chat = shown()
  act(() => changeWorkspace('code'))
  const words = await screen.findByText('What should we build?')
  expect(shown()?.contains(words)).toBe(true)
  expect(document.contains(chat)).toBe(true)
  act(() => navigateTo('home'))
  expect(shown()).toBe(chat)
  expect(document.contains(words)).toBe(true)

  act(() => changeWorkspace('code'))
  act(() => setCodeModeEnabled(false))
  expect(shown()).toBe(chat)
  expect(document.contains(words)).toBe(false)
  // Once code mode is off, asking for its workspace must change nothing.
  act(() => changeWorkspace('code'))
  expect(shown()).toBe(chat)
  endWatch()
})

test('keys do nothing behind a dialog', async () => {
  vi.stubGlobal('innerWidth', 1200)
  render(<Frame />)
  act(() => navigateTo('artifacts'))
  // The shortcut starts the task in a microtask. The async `act` lets that run first; without it
  // the check behind the dialog could pass too early.
  const press = () => act(async () => void fireEvent.keyDown(window, { key: 'n', ctrlKey: true }))
  act(() => void confirm({ title: 'Sure?', message: 'Sure?', confirmLabel: 'Yes' }))
  await screen.findByRole('dialog')
  await press()
  expect(selection.get().route).toBe('artifacts')
  fireEvent.click(screen.getByText('Yes'))
  // The same selector that the shortcuts use to detect a dialog, so the second press waits until
  // they work again.
  await waitFor(() => expect(document.querySelector('[inert] .app')).toBeNull())
  await press()
  expect(selection.get().route).toBe('home')
})
