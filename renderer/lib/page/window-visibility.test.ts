import { expect, test, vi } from 'vitest'

test('a minimised window is not seen, whatever the document says', async () => {
  let tell: (visible: boolean) => void = () => undefined
  vi.stubGlobal('vekkotron', {
    onWindowVisibility: (listener: typeof tell) => {
      tell = listener
      return () => undefined
    },
  })
  const { isWindowVisible, onWindowVisibilityChange } = await import('./window-visibility')
  const first = vi.fn()
  const end = onWindowVisibilityChange(first)
  const second = vi.fn()
  onWindowVisibilityChange(second)
  expect(isWindowVisible()).toBe(true)
  tell(false)
  tell(false)
  expect([isWindowVisible(), first.mock.calls.length, second.mock.calls.length]).toEqual([
    false,
    1,
    1,
  ])
  end()
  tell(true)
  expect([isWindowVisible(), first.mock.calls.length]).toEqual([true, 1])
})
