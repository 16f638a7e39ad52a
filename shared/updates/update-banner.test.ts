/*
 * Checks which of several pending updates gets the banner, and the words that go with it. Most
 * cases pass competing states together, so that the result shows the order: the shell's own
 * updater, an installer to fetch by hand, the page, and last a failure of the shell's updater that
 * found no version. The hints, the Debian command and the status at start are checked beside it.
 */
import { expect, test } from 'vitest'
import { deriveBootStatus } from '../boot-status'
import type { ShellUpdateSnapshot } from '../ipc-records'
import {
  abortedInstallHint,
  debInstallStep,
  deriveUpdateBanner,
  restartUnderway,
} from './update-banner'

const snapshot = (changes: Partial<ShellUpdateSnapshot>): ShellUpdateSnapshot => ({
  phase: 'idle',
  mode: 'auto',
  channel: 'prod',
  currentVersion: '2.260101.1',
  ...changes,
})
const progress = { transferred: 1, total: 2, percent: 42.6, bytesPerSecond: 1 }
const found = { targetVersion: '2.260201.1' }
const ota = { phase: 'available', version: '2.26.2.1.1', serverUpdate: false } as const
const shellManual = { version: '2.26.2.1.1' }

// The failed update needs its target version here: without one, the failure would give way to the
// installer offered by hand.
test.each([
  ['a download', { phase: 'downloading', progress }, 'Downloading update (43%)', null],
  ['one that begins', { phase: 'downloading' }, 'Downloading update…', null],
  ['an update that waits', { phase: 'ready-to-install' }, 'Update ready', 'Restart now'],
  [
    'a restart that failed',
    { phase: 'ready-to-install', errorCode: 'x' },
    'Last restart attempt failed',
    'Try again',
  ],
  ['a failed update', { phase: 'failed', ...found }, 'App update failed', 'Download'],
] as const)('the shell speaks of %s before all others', (_what, changes, title, actionLabel) => {
  const shellAuto = snapshot(changes)
  expect(deriveUpdateBanner({ shellAuto, shellManual, ota })).toMatchObject({ title, actionLabel })
})

test('what has nothing to offer leaves the place to the next', () => {
  // This failure names no version, so it speaks only when neither the installer nor the page has
  // something to say, as the four checks below show step by step.
  const failed = snapshot({ phase: 'failed', recoverable: true })
  const kind = (states: Parameters<typeof deriveUpdateBanner>[0]) =>
    deriveUpdateBanner(states)?.kind
  expect(kind({ shellAuto: failed, shellManual, ota })).toBe('shell-manual')
  expect(kind({ shellAuto: failed, ota })).toBe('ota-ready')
  expect(kind({ shellAuto: failed, ota: { phase: 'error' } })).toBe('ota-error')
  expect(deriveUpdateBanner({ shellAuto: failed })?.actionLabel).toBe('Retry')
  // A stalled check without a target version stays silent even when nothing else wants the place.
  expect(kind({ shellAuto: { ...failed, errorCode: 'check-stalled' } })).toBeUndefined()
  expect(kind({ shellAuto: snapshot({}), ota: { phase: 'reloading' } })).toBeUndefined()
})

test('a command line names a version only when it is one', () => {
  expect(debInstallStep('2.26.12.4.1')).toContain('./verdile-brisel-2.26.12.4.1*.deb')
  // A text that does not match the version pattern is dropped as a whole, not trimmed to its valid
  // part, and the file pattern then stands without a version.
  expect(debInstallStep('2.26.1.1.1;curl x')).toContain('./verdile-brisel-*.deb')
  expect(debInstallStep()).toContain('./verdile-brisel-*.deb')
})

test('a restart under way is told by what happens', () => {
  expect(restartUnderway({ ota: { phase: 'reloading' } })).toBe(true)
  // An update that waits for its restart is not yet a restart.
  expect(restartUnderway({ ota, shellAuto: snapshot({ phase: 'ready-to-install' }) })).toBe(false)
  // A message of spaces is trimmed to nothing and gets the same hint as no message.
  expect(abortedInstallHint('  ')).toBe(abortedInstallHint(undefined))
  const shell = snapshot({ phase: 'installing' })
  expect(deriveBootStatus({ shell, ota: { phase: 'downloading' } })).toMatch(/^Installing/)
  expect(deriveBootStatus({ ota: { phase: 'reloading' } })).toMatch(/^Finishing/)
  expect(deriveBootStatus({ ota })).toBeNull()
})
