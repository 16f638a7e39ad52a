import { expect, test } from 'vitest'
import {
  backendFailureCopy,
  type ExitCodeInput,
  exitCodeLabel,
  type ServerFailureKind,
} from './server-status'

test.each<[ExitCodeInput['kind'], number | null, boolean | null, string]>([
  ['timeout', 1, true, 'still starting'],
  ['incompatible', 1, false, 'not applicable'],
  ['exited', 0, true, '0'],
  [null, null, true, 'stopped'],
  [null, null, false, 'unknown'],
  ['exited', null, null, 'unknown'],
  ['spawn-error', null, null, 'never started'],
  [null, null, null, 'never started'],
])('kind %s, code %s, stopped on purpose %s reads %j', (kind, exitCode, stopIntentional, label) => {
  expect(exitCodeLabel({ kind, exitCode, stopIntentional })).toBe(label)
})

const kinds: readonly (readonly [ServerFailureKind | null, RegExp, RegExp])[] = [
  ['timeout', /still starting when the app stopped waiting/, /had not printed anything yet/],
  ['exited', /started and then exited/, /died before it printed/],
  ['spawn-error', /couldn't be launched/, /never ran/],
  ['not-installed', /isn't installed/, /Nothing has run yet/],
  ['credential-clear', /couldn't remove the API keys/, /before it printed its reason/],
  ['incompatible', /version of Verdile Brisel/, /older incompatible version/],
  [null, /is not running/, /No log has been captured/],
]

test.each(kinds)('the explanation of %s', (kind, headline, noLog) => {
  const bare = backendFailureCopy({ kind, port: null, portHolderPid: null, hasLog: false })
  expect(bare.headline).toMatch(headline)
  expect(bare.hints.at(-1)).toMatch(noLog)
  expect([bare.headline, ...bare.hints].join()).not.toMatch(/serverStatus|[{}]/)

  const full = backendFailureCopy({ kind, port: null, portHolderPid: 12, hasLog: true })
  expect(full.hints.slice(-2)).toEqual([
    'Process 12 is holding port 26866. Close it (or restart the machine) and start the backend again.',
    'If it keeps failing, copy the log below and send it to support.',
  ])
})
