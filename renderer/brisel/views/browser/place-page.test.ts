/*
 * Checks placePage against a fake pane and a stage whose size the tests set by hand. One test
 * follows the bounds it sends and which answers still count, the other what happens when no
 * browser exists.
 */
import { expect, test, vi } from 'vitest'
import { placePage } from './place-page'

const stage = document.createElement('div')
let box = new DOMRect(600.4, 88, 455.6, 679)
// Reads `box` at each call, so giving it a new value moves the stage.
stage.getBoundingClientRect = () => box

function place() {
  // Each setBounds waits here until the test answers it, so answers can come late. `show` answers
  // at once.
  const answers: ((drawn: boolean) => void)[] = []
  const later = () =>
    new Promise<{ drawn: boolean }>((resolve) => answers.push((drawn) => resolve({ drawn })))
  const pane = {
    show: vi.fn(async () => ({ exists: true, drawn: true })),
    setBounds: vi.fn(later),
    hide: vi.fn(async () => {}),
  }
  const told = { onMissing: vi.fn(), onSqueezed: vi.fn() }
  return { pane, told, answers, page: placePage({ stage, sessionId: 's', ...told }, pane) }
}

test('keeps a page on its stage, and away while something else lies there', async () => {
  const { pane, told, answers, page } = place()
  page.update(true)
  expect(pane.show).toHaveBeenCalledWith('s', { x: 600, y: 88, width: 456, height: 679 })
  // Rounds to the same 600, 88, 456 and 679 as before, so nothing is sent.
  box = new DOMRect(600.3, 88.2, 455.7, 679)
  page.update(true)
  expect(pane.setBounds).not.toHaveBeenCalled()

  box = new DOMRect(900, 88, 150, 679)
  page.update(true)
  page.update(false)
  expect(pane.setBounds).toHaveBeenLastCalledWith({ x: 0, y: 0, width: 0, height: 0 })
  // Stepping aside reports false by itself; that call must not count below.
  told.onSqueezed.mockClear()
  // The answer about the narrow stage comes when nothing is to be drawn any more.
  answers[0]?.(false)
  answers[1]?.(false)
  await Promise.resolve()
  expect(told.onSqueezed).not.toHaveBeenCalled()

  page.update(true)
  // The third setBounds: the narrow stage, stepping aside, and the narrow stage again.
  answers[2]?.(false)
  await vi.waitFor(() => expect(told.onSqueezed).toHaveBeenLastCalledWith(true))
  page.end()
  expect(pane.hide).toHaveBeenCalledOnce()
})

test('tells of a browser that is not there, unless it was left meanwhile', async () => {
  for (const isLeft of [false, true]) {
    const { pane, told, page } = place()
    pane.show.mockResolvedValue({ exists: false, drawn: false })
    page.update(true)
    if (isLeft) page.end()
    // A timer runs after all pending promises, so the answer has been dealt with by then.
    await new Promise((done) => setTimeout(done))
    expect(told.onMissing).toHaveBeenCalledTimes(isLeft ? 0 : 1)
    expect(told.onSqueezed).not.toHaveBeenCalled()
  }
})
