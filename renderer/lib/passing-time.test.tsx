import { act, render, screen } from '@testing-library/react'
import { afterEach, test, vi } from 'vitest'
import { usePassingTime } from './passing-time'

const MINUTE_MS = 60_000

const ageOf = (time: number) => Math.floor((Date.now() - time) / MINUTE_MS)

function Age({ of }: { readonly of: number }) {
  usePassingTime()
  return <p>{ageOf(of)} minutes</p>
}

const pass = (minutes: number) => act(() => void vi.advanceTimersByTime(minutes * MINUTE_MS))

function showWindow(state: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
  act(() => void document.dispatchEvent(new Event('visibilitychange')))
}

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('ages grow while the window stands open, and are right at once when it comes back', () => {
  vi.useFakeTimers()
  render(<Age of={Date.now()} />)
  pass(3)
  screen.getByText('3 minutes')
  showWindow('hidden')
  pass(30)
  screen.getByText('3 minutes')
  showWindow('visible')
  screen.getByText('33 minutes')
})
