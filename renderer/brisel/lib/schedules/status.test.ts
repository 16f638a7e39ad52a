/*
 * Checks how a schedule's fields become a badge, a call for attention and an alert, and how single
 * runs are named and timed. Records go through readSchedule first, so the status functions get
 * them in the shape they expect. The last test covers titles cut from a prompt.
 */
import { expect, test } from 'vitest'
import '../../../lib/i18n/english'
import { scheduleRunAlertOf } from './run-alert'
import { readSchedule } from './schedule'
import {
  formatRunDuration,
  isLateRun,
  needsAttention,
  onceFinished,
  runBadge,
  scheduleStatusBadge,
} from './status'
import { shownTitle, titleFrom } from './titles'

const schedule = (fields: object) => readSchedule({ id: 's', cadence: 'daily', ...fields })
const failed = (outcome = '') => ({ lastRun: { status: 'failed', outcome, error: 'No access' } })

// The same fields are put to three functions, which must fit together but need not say the same:
// an interrupted run is labelled as failed, while its alert tells of a partial one. The last row
// keeps an old lastError beside a successful run, and the run decides.
test.each([
  [{ running: true, state: 'auto_paused' }, 'pausedFinishing', false, 'finishing'],
  [{ running: true, enabled: true, ...failed() }, 'running', false, undefined],
  [{ autoPausedAt: '2026-01-01T00:00:00Z', ...failed() }, 'autoPaused', true, 'auto_paused'],
  [{ state: 'missed', enabled: true, ...failed() }, 'missed', true, 'missed'],
  [{ enabled: false }, 'paused', false, undefined],
  [{ enabled: false, cadence: 'once' }, 'done', false, undefined],
  [{ enabled: true, ...failed('stopped_at_limit') }, 'stoppedAtLimit', true, 'limit'],
  [{ enabled: true, ...failed('writes_refused') }, 'writesRefused', true, 'approval'],
  [{ enabled: true, ...failed('interrupted') }, 'lastFailed', true, 'partial'],
  [{ enabled: true, lastError: 'No access' }, 'lastFailed', true, 'failed'],
  [{ state: 'paused', isProjectGone: true }, 'paused', true, 'project_gone'],
  [{ enabled: true, lastError: 'Old', lastRun: { status: 'success' } }, 'active', false, undefined],
])('%j is %s', (fields, label, attention, alert) => {
  const one = schedule(fields)
  expect(scheduleStatusBadge(one).label).toBe(`scheduleStatus.${label}`)
  expect(needsAttention(one)).toBe(attention)
  expect(scheduleRunAlertOf(one)?.kind).toBe(alert)
})

test('a one-time schedule is over once its time has passed', () => {
  const once = { cadence: 'once', enabled: false, state: 'paused' }
  // No time is passed in, so the real clock counts. The two years lie far enough on either side of
  // it.
  expect(onceFinished(schedule({ ...once, nextRunAt: '2020-01-01T00:00:00Z' }))).toBe(true)
  expect(onceFinished(schedule({ ...once, nextRunAt: '2099-01-01T00:00:00Z' }))).toBe(false)
  // Even a state of "done" does not finish a schedule that repeats.
  expect(onceFinished(schedule({ ...once, cadence: 'daily', state: 'done' }))).toBe(false)
})

// The rows around 60 seconds guard the rounding: 59,940 ms is 599 tenths and stays in seconds,
// while 59,960 ms is 600 tenths and becomes a full minute.
test.each([
  [0, ''],
  [undefined, ''],
  [640, '640ms'],
  [12_500, '12.5s'],
  [59_940, '59.9s'],
  [59_960, '1m 0s'],
  [61_500, '1m 2s'],
  [119_600, '2m 0s'],
  [125_000, '2m 5s'],
])('%s milliseconds last %s', (ms, text) => {
  expect(formatRunDuration(ms)).toBe(text)
})

// The limit itself still counts as on time, and a run without a due time cannot be late.
test('a run is late after two minutes', () => {
  const slotAt = '2026-01-01T09:00:00.000Z'
  expect(isLateRun({ slotAt, startedAt: '2026-01-01T09:02:00.000Z' })).toBe(false)
  expect(isLateRun({ slotAt, startedAt: '2026-01-01T09:02:00.001Z' })).toBe(true)
  expect(isLateRun({ startedAt: '2026-01-01T09:02:00.001Z' })).toBe(false)
})

test('what a run came to is told by its outcome, where that says more', () => {
  // An outcome is heeded only for a failed run, so the successful one keeps its status. "skipped"
  // has no badge of its own and gets the fallback.
  const labels = [
    { status: 'failed', outcome: 'writes_refused' },
    { status: 'failed', outcome: 'interrupted' },
    { status: 'success', outcome: 'writes_refused' },
    { status: 'skipped' },
  ].map((run) => runBadge(run).label.split('.').at(-1))
  expect(labels).toEqual(['writesRefused', 'failed', 'success', 'cancelled'])
})

test('a name that was cut from the prompt says so, and one that somebody wrote stays', () => {
  // Twelve repeats make 84 characters before the rest. The title keeps eleven whole words, not a
  // piece of the twelfth.
  const prompt = `${'digest '.repeat(12)}for the team`
  const shown = (title: string, from = prompt) => shownTitle({ title, prompt: from })
  expect(shown(titleFrom(prompt))).toBe(`${'digest '.repeat(11).trim()}…`)
  // Without spaces there is no word to cut at, and all 80 characters stay.
  expect(shown('粉'.repeat(80), '粉'.repeat(90))).toBe(`${'粉'.repeat(80)}…`)
  expect(shown(titleFrom(prompt), titleFrom(prompt))).toBe(titleFrom(prompt))
  // The prompt begins with this word too, yet it gets no ellipsis.
  expect(shown('digest')).toBe('digest')
})
