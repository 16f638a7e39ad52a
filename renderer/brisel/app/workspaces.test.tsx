import { cleanup, render, screen } from '@testing-library/react'
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type * as platform from '../../platform/host'
import { setCodeModeEnabled } from '../lib/settings/code-mode-preference'
import { changeWorkspace, navigateTo, watchCodeMode } from '../state/navigation'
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
  act(() => changeWorkspace('code'))
  expect(shown()).toBe(chat)
  endWatch()
})
