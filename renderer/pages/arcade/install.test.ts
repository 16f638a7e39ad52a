import { expect, test, vi } from 'vitest'
import type { InstallStep } from '../../../shared/ipc-records'
import { createInstall, installProgress } from './install-flow'

const steps = (...statuses: readonly InstallStep['status'][]): readonly InstallStep[] =>
  statuses.map((status, id) => ({ id: String(id), label: String(id), status }))

/** The desktop's end of an installation. */
function desktop() {
  const listeners = new Map<string, (value?: never) => void>()
  const listen = (name: string) => (listener: (value: never) => void) => {
    listeners.set(name, listener as (value?: never) => void)
    return () => void listeners.delete(name)
  }
  const host = {
    startInstall: vi.fn(async () => undefined),
    cancelInstall: vi.fn(async () => undefined),
    onInstallProgress: listen('progress'),
    onInstallLog: listen('log'),
    onInstallDone: listen('done'),
    onInstallError: listen('error'),
    onInstallCancelled: listen('cancelled'),
  }
  const tell = (name: string, value?: unknown) => listeners.get(name)?.(value as never)
  return { host, tell, listeners }
}

test.each([
  ['before the first step', 'installing', [], 0.05],
  [
    'with steps that are done or not needed',
    'installing',
    steps('done', 'skipped', 'running', 'pending'),
    0.5,
  ],
  ['with a warning', 'installing', steps('done', 'warning'), 0.5],
  [
    'after a cancel, which skips what is left',
    'error',
    steps('done', 'skipped', 'skipped', 'skipped'),
    0.25,
  ],
  ['at the end', 'done', steps('done', 'warning'), 1],
] as const)('progress %s', (_, phase, shown, expected) => {
  expect(installProgress({ phase, steps: shown })).toBe(expected)
})

test('an installation that never began says why, and can be begun again', async () => {
  const { host, tell, listeners } = desktop()
  host.startInstall.mockRejectedValueOnce(new Error('No window to tell'))
  const install = createInstall(host)
  const end = install.begin()
  await vi.waitFor(() => expect(install.state.get().phase).toBe('error'))
  expect(install.state.get().error).toBe('No window to tell')
  await install.retry()
  expect(install.state.get()).toMatchObject({ phase: 'installing', error: '' })
  tell('done')
  expect(install.state.get().phase).toBe('done')
  end()
  expect(listeners.size).toBe(0)
})

test('a cancel that fails can be asked for again', async () => {
  const { host, tell } = desktop()
  host.cancelInstall.mockRejectedValueOnce(new Error())
  const install = createInstall(host)
  install.begin()
  const asked = install.cancel()
  expect(install.state.get().isCancelling).toBe(true)
  await asked
  expect(install.state.get().isCancelling).toBe(false)
  await install.cancel()
  expect(install.state.get()).toMatchObject({ isCancelling: true, phase: 'installing' })
  tell('cancelled')
  expect(install.state.get()).toMatchObject({
    isCancelling: false,
    phase: 'error',
    error: 'Installation cancelled.',
  })
})
