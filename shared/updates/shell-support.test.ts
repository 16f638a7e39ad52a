/*
 * Runs the verdict on a shell through its cases as a table, then feeds verdicts to the two notice
 * builders. The table fills in equal versions for the shell and the feed, so each row names only
 * what differs from an up-to-date shell. The notices are checked in their default English wording.
 */
import { expect, test } from 'vitest'
import type { ShellUpdateSnapshot } from '../ipc-records'
import {
  assessShellSupport,
  deriveShellOsCappedNotice,
  deriveShellTooOldNotice,
  type ShellSupportInput,
} from './shell-support'

interface Seen extends Partial<ShellSupportInput> {
  readonly shell?: string
  readonly latest?: string
}

// With the feed at 2.26.10.15.1, the shell of October 1 is exactly 14 days behind and still
// passes, while that of September 30 is 15 behind and fails. The row below the floor is only three
// days behind its feed, so the floor alone must reject it.
test.each<[string, Seen, string]>([
  ['a web page', { source: 'web' }, 'not-applicable web'],
  ['a build of the staging branch', { buildKind: 'stable' }, 'not-applicable non-prod'],
  ['a build past its tag', { shell: '2.26.10.1.1-3-gabc' }, 'not-applicable untagged-shell'],
  ['a feed without a version', { latest: '' }, 'not-applicable unparseable-latest'],
  ['a shell 14 days behind', { shell: '2.26.10.1.1' }, 'supported undefined'],
  ['a shell 15 days behind', { shell: '2.26.9.30.1' }, 'too-old outside-window'],
  ['a shell ahead of the feed', { shell: '2.26.10.16.1' }, 'supported undefined'],
  [
    'a shell below the floor',
    { shell: '2.26.9.20.1', latest: '2.26.9.23.1' },
    'too-old below-floor',
  ],
  ['the same on an old Mac', { shell: '2.26.9.20.1', macosMajor: 12 }, 'os-capped below-floor'],
  ['a late shell on an old Mac', { shell: '2.26.9.25.1', macosMajor: 12 }, 'os-capped behind'],
  [
    'a late shell on a current Mac',
    { shell: '2.26.9.25.1', macosMajor: 13 },
    'too-old outside-window',
  ],
  ['the newest shell on any Mac', { shell: '2.26.10.15.1', macosMajor: 11 }, 'supported undefined'],
])('%s: %o is %s', (_, { shell = '2.26.10.15.1', latest = '2.26.10.15.1', ...rest }, expected) => {
  const verdict = assessShellSupport({ shellVersion: shell, latestShellVersion: latest, ...rest })
  // A supported verdict carries no reason, hence the "undefined" in the expected texts.
  expect(`${verdict.status} ${'reason' in verdict ? verdict.reason : undefined}`).toBe(expected)
})

test('a notice offers the one step that helps now', () => {
  const tooOld = assessShellSupport({
    shellVersion: '2.26.9.25.1',
    latestShellVersion: '2.26.10.15.1',
  })
  const snapshot = {
    phase: 'downloading',
    mode: 'auto',
    channel: 'prod',
    currentVersion: '',
  } as const
  // 41.6 is shown rounded, as 42.
  const progress = { percent: 41.6, transferred: 1, total: 2, bytesPerSecond: 1 }
  const step = (seen?: ShellUpdateSnapshot) => {
    const notice = deriveShellTooOldNotice(tooOld, seen)
    return [notice?.actionLabel, notice?.action]
  }
  expect(step({ ...snapshot, progress })).toEqual(['Downloading (42%)', null])
  expect(step({ ...snapshot, phase: 'failed', recoverable: true })).toEqual([
    'Retry update',
    'retry',
  ])
  // Without a snapshot there is no updater to press, so the download page is what remains.
  expect(step()).toEqual(['Download the latest app', 'open-download-page'])
  expect(deriveShellOsCappedNotice(tooOld)).toBeNull()

  // September 20 lies one day before the floor, and macOS 12 is below the required 13: this is the
  // capped verdict whose notice returns at each launch.
  const capped = assessShellSupport({
    shellVersion: '2.26.9.20.1',
    latestShellVersion: '2.26.10.15.1',
    macosMajor: 12,
  })
  expect(deriveShellOsCappedNotice(capped)).toMatchObject({
    body: expect.stringContaining('macOS 13 or later'),
    dismissal: 'this-launch',
  })
})
