/*
 * Takes a hand-back through the desktop and hosted paths, which share one module's maps, so the
 * second test needs 's' to start without a viewer or waiters.
 */
import { expect, test, vi } from 'vitest'
import { abandonHandBack, registerHandBack, requestHandBack, waitForHandBack } from './hand-back'

const hosted = { isInApp: false, handBack: vi.fn() }

test('the desktop gives a browser back at once, and nobody one that is not there', async () => {
  const handBack = vi.fn(async () => {})
  expect(await requestHandBack('s', { isInApp: true, handBack })).toBe('sent')
  expect(handBack).toHaveBeenCalledWith('s')
  expect(await requestHandBack(null, { isInApp: true, handBack })).toBe('none')
})

test('a browser that nobody sees yet is given back as soon as its viewer is there', async () => {
  expect(await requestHandBack('s', hosted)).toBe('waiting')
  const outcome = waitForHandBack('s')
  const send = vi.fn()
  // Registering finds the waiter, so it calls send once and settles the outcome before it returns.
  const end = registerHandBack('s', send)
  expect([await outcome, send.mock.calls.length]).toEqual(['sent', 1])
  expect([await requestHandBack('s', hosted), send.mock.calls.length]).toEqual(['sent', 2])

  end()
  expect(await requestHandBack('s', hosted)).toBe('waiting')
  const inVain = waitForHandBack('s')
  abandonHandBack('s')
  expect(await inVain).toBe('unreachable')
  // Abandoning removed the waiting entry, and without one the answer is 'sent' at once.
  expect(await waitForHandBack('s')).toBe('sent')
})
