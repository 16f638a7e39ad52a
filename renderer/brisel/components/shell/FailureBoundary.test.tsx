/*
 * Checks that a failing child leaves its surroundings standing, and that the boundary tries again
 * on request or when its name changes.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { FailureBoundary } from './FailureBoundary'

afterEach(cleanup)

test('a part that fails leaves the rest, and is tried again when asked or for something else', () => {
  // React reports caught errors on the console too, which would clutter the test output.
  vi.spyOn(console, 'error').mockReturnValue()
  let isBroken = true
  const Part = () => {
    if (isBroken) throw new Error('No')
    return <p>Drawn</p>
  }
  const page = (of: string) => (
    <main>
      <h1>Rest</h1>
      <FailureBoundary of={of} fallback={(retry) => <button onClick={retry}>Again</button>}>
        <Part />
      </FailureBoundary>
    </main>
  )
  const { rerender } = render(page('one'))
  expect(screen.getByText('Rest')).toBeTruthy()
  isBroken = false
  rerender(page('one'))
  // The part is mended by now, but the same name keeps the fallback until the button is pressed.
  fireEvent.click(screen.getByText('Again'))
  expect(screen.getByText('Drawn')).toBeTruthy()

  isBroken = true
  rerender(page('one'))
  isBroken = false
  // Only the new name clears the failure here; nobody presses the button.
  rerender(page('two'))
  expect(screen.getByText('Drawn')).toBeTruthy()
})
