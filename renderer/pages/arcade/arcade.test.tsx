/*
 * Drives the bars and the typewriter with a fake clock and reads what they draw from the DOM. The
 * media query is stubbed, so each test can choose between motion and stillness before it renders.
 */
import { act, cleanup, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ArcadeIndeterminateBar, ArcadeProgressBar } from './arcade-bars'
import { ArcadeTypewriter } from './ArcadeTypewriter'

const wantsLessMotion = (matches: boolean) =>
  vi.stubGlobal('matchMedia', () => ({
    matches,
    addEventListener: () => undefined,
    removeEventListener: () => undefined,
  }))
/**
 * The timers set state, so they run inside `act`, which applies the renders before the next check.
 */
const pass = (ms: number): void =>
  act(() => {
    vi.advanceTimersByTime(ms)
  })

/** One letter a cell: what it is lit as, or a dot. */
const cells = (container: HTMLElement) =>
  Array.from(
    container.querySelectorAll<HTMLElement>('.arc-bar > i'),
    ({ dataset }) => dataset['lit']?.[0] ?? '.',
  ).join('')

beforeEach(() => {
  vi.useFakeTimers()
  wantsLessMotion(false)
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// At 0.9, 21.6 rounds to 22 lit cells of 24: 14 plain, 6 warm, 2 hot and 2 dark. The value 1.5 is
// held to a full bar.
test.each([
  [0, '.'.repeat(24)],
  [0.5, `${'p'.repeat(12)}${'.'.repeat(12)}`],
  [0.9, `${'p'.repeat(14)}wwwwwwhh..`],
  [1.5, `${'p'.repeat(14)}wwwwwwhhhh`],
])('a bar at %d glows towards its end', (value, expected) => {
  expect(cells(render(<ArcadeProgressBar value={value} />).container)).toBe(expected)
})

test('a bar without an end runs through and comes back, or stands still', () => {
  const { container } = render(<ArcadeIndeterminateBar cells={6} />)
  pass(90 * 4)
  expect(cells(container)).toBe('.pppp.')
  // The front is now at 8, past the end, and only cell 5 of the run from 5 to 8 is visible. Two
  // steps later it wraps at 6 + 4 = 10 to cell 0.
  pass(90 * 4)
  expect(cells(container)).toBe('.....p')
  pass(90 * 2)
  expect(cells(container)).toBe('p.....')

  wantsLessMotion(true)
  const still = render(<ArcadeIndeterminateBar cells={24} />).container
  pass(900)
  expect(cells(still)).toBe(`${'.'.repeat(10)}pppp${'.'.repeat(10)}`)
})

test('a text is typed out, and told of once', () => {
  const done = vi.fn()
  const shown = () => container.querySelector('[aria-hidden]')?.firstChild?.textContent
  const { container, rerender } = render(<ArcadeTypewriter text="Hello" speed={10} onDone={done} />)
  pass(30)
  expect(shown()).toBe('Hel')
  // Replaces the text before it is complete, so "Hello" is never reported.
  rerender(<ArcadeTypewriter text="Bye" speed={10} onDone={done} />)
  pass(20)
  expect(shown()).toBe('By')
  // One millisecond short: the last letter takes 10 ms more, and the report follows 350 ms after
  // it.
  pass(359)
  expect(done).not.toHaveBeenCalled()
  pass(5000)
  expect(done).toHaveBeenCalledOnce()
  wantsLessMotion(true)
  // The new key mounts a fresh typewriter, which starts out with the stubbed setting.
  rerender(<ArcadeTypewriter key="still" text="At once" onDone={done} />)
  expect(shown()).toBe('At once')
  pass(0)
  expect(done).toHaveBeenCalledTimes(2)
})
