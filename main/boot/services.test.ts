/*
 * Starts three services, of which the first throws on beginning and the second on ending, and
 * expects the third to end once, and not before it is told to.
 */
import { expect, test, vi } from 'vitest'
import type { AppWindow, Shell } from '../../shell/types'
import { startServices } from './services'

test('a service that fails keeps no other from beginning or ending', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const fail = () => {
    throw new Error('broken')
  }
  const ended = vi.fn()
  const shell = {} as Shell
  const end = startServices(shell, {} as AppWindow, [fail, () => fail, () => ended])
  expect(ended).not.toHaveBeenCalled()
  end()
  expect(ended).toHaveBeenCalledOnce()
})
