/*
 * Checks the transition function with two tables, one of events that must change nothing and one
 * of steps with the record they lead to. Both build their records from one helper and override
 * only what a row is about. The expected records are whole ones, so a stale key such as an old
 * error code fails a row as surely as a wrong phase.
 */
import { expect, test } from 'vitest'
import type { ShellUpdateSnapshot } from '../../../shared/ipc-records'
import { type ShellUpdateEvent, transitionShellUpdate } from './shell-update-state'

/**
 * The mode defaults to auto, in which a found update goes straight to downloading; the row that
 * expects 'available' has to override it.
 */
const at = (
  phase: ShellUpdateSnapshot['phase'],
  more: Partial<ShellUpdateSnapshot> = {},
): ShellUpdateSnapshot => ({
  phase,
  mode: 'auto',
  channel: 'prod',
  currentVersion: '2.261204.1',
  ...more,
})
const failure = { code: 'update-request-failed', message: 'offline' }
const waiting = at('ready-to-install', { targetVersion: '2.261205.1' })
/**
 * Built on the waiting record, so that dropping the two refresh keys must give back exactly that
 * record.
 */
const refreshing = { ...waiting, refreshing: true, refreshTrigger: 'periodic' } as const

const ignored: readonly (readonly [ShellUpdateSnapshot, ShellUpdateEvent])[] = [
  [at('idle'), { type: 'NO_UPDATE' }],
  [at('idle'), { type: 'UPDATE_FOUND', targetVersion: '2' }],
  [at('idle'), { type: 'DOWNLOAD_COMPLETE', targetVersion: '2' }],
  [at('complete'), { type: 'FAILED', recoverable: true, ...failure }],
  [at('disabled'), { type: 'CHECK_REQUESTED', trigger: 'manual' }],
  [at('downloading'), { type: 'CHECK_REQUESTED', trigger: 'manual' }],
  [at('failed', { recoverable: false }), { type: 'CHECK_REQUESTED', trigger: 'manual' }],
  [refreshing, { type: 'CHECK_REQUESTED', trigger: 'manual' }],
  [at('available'), { type: 'INSTALL_REQUESTED' }],
]
// Compares by identity: an equal copy would fail, because callers may take the same reference as
// the sign that nothing happened.
test.each(ignored)('%j ignores %j', (now, event) =>
  expect(transitionShellUpdate(now, event)).toBe(now),
)

const steps: readonly (readonly [ShellUpdateSnapshot, ShellUpdateEvent, ShellUpdateSnapshot])[] = [
  [
    at('failed', { targetVersion: '2', errorCode: 'x' }),
    { type: 'CHECK_REQUESTED', trigger: 'boot' },
    at('checking', { trigger: 'boot' }),
  ],
  [
    at('checking', { trigger: 'boot', mode: 'manual' }),
    { type: 'UPDATE_FOUND', targetVersion: '2' },
    at('available', { trigger: 'boot', mode: 'manual', targetVersion: '2' }),
  ],
  // What waits stays armed, whatever becomes of the look for something newer.
  [refreshing, { type: 'FAILED', recoverable: true, ...failure }, waiting],
  [
    waiting,
    { type: 'FAILED', recoverable: true, ...failure },
    {
      ...waiting,
      phase: 'failed',
      recoverable: true,
      errorCode: failure.code,
      errorMessage: failure.message,
    },
  ],
  [
    { ...refreshing, errorCode: 'x', errorMessage: 'y', recoverable: true, bytesTransferred: true },
    { type: 'SUPERSEDED', targetVersion: '3' },
    at('downloading', { trigger: 'periodic', targetVersion: '3', bytesTransferred: true }),
  ],
  [
    refreshing,
    { type: 'INSTALL_REQUESTED' },
    { ...waiting, phase: 'installing', installSource: 'user' },
  ],
  [
    { ...waiting, phase: 'installing', installSource: 'boot' },
    { type: 'INSTALL_ABORTED', ...failure },
    {
      ...waiting,
      installSource: 'boot',
      recoverable: true,
      errorCode: failure.code,
      errorMessage: failure.message,
    },
  ],
  [
    { ...waiting, phase: 'installing' },
    { type: 'DISABLED', reason: 'r' },
    at('disabled', { disabledReason: 'r' }),
  ],
]
test.each(steps)('%j takes %j', (now, event, next) => {
  // The copy is taken before the call; compared with itself afterwards, a record changed in place
  // would go unnoticed.
  const before = structuredClone(now)
  expect(transitionShellUpdate(now, event)).toEqual(next)
  expect(now).toEqual(before)
})
