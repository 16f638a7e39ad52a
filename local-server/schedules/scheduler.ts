import { randomUUID } from 'node:crypto'
import { asText, isRecord } from '../../shared/json'
import { beginTurn } from '../agent/begin-turn'
import { localeOf, textsIn, type Texts } from '../agent/texts/texts'
import type { TurnEvent } from '../agent/agent'
import type { Turns } from '../agent/turns'
import type { Schedule, ScheduleRun } from '../store/schedules'
import type { Stores } from '../stores'
import { earlierRun, runAfter } from './cadence'
import { lostItsProject } from './schedule'

/** Gives the agent its scheduled tasks when they are due. */
export interface Scheduler {
  /** Starts a run now, whatever the schedule says, and answers its task; null while one runs. */
  readonly run: (schedule: Schedule) => Promise<string | null>
  /** Starts all that is due. What was missed while no server ran is caught up once. */
  readonly runDue: (now?: number) => Promise<void>
  readonly runsOf: (scheduleId: string) => readonly ScheduleRun[]
  /** The tasks of a schedule that is gone stay, each for itself. */
  readonly forget: (scheduleId: string) => Promise<void>
}

const HOUR_MS = 3_600_000
const ONCE_GRACE_MS = HOUR_MS
const CATCH_UP_MS = 7 * 24 * HOUR_MS
const FAILURES_BEFORE_PAUSE = 3
const RUNS_KEPT = 100

export async function openScheduler(stores: Stores, turns: Turns): Promise<Scheduler> {
  const { schedules, scheduleRuns, conversations, projects } = stores
  for (const run of scheduleRuns.all()) {
    if (run.status !== 'running') continue
    const error = wordsFor(schedules.get(run.scheduleId)).interrupted
    await scheduleRuns.put({ ...run, status: 'failed', outcome: 'interrupted', error })
  }

  const runsOf = (scheduleId: string) =>
    scheduleRuns
      .all()
      .filter((run) => run.scheduleId === scheduleId)
      .toReversed()
  const isRunning = ({ id }: Schedule) => runsOf(id).some(({ status }) => status === 'running')

  async function start(schedule: Schedule, slot: number, isManual: boolean): Promise<string> {
    const conversation = await conversations.create({
      title: schedule.title,
      projectId: projects.of(schedule).id,
      model: schedule.model === 'default' ? null : schedule.model || null,
      disabledConnections: schedule.disabledConnections,
      scheduledId: schedule.id,
    })
    const run = await scheduleRuns.put({
      id: randomUUID(),
      scheduleId: schedule.id,
      conversationId: conversation.id,
      startedAt: new Date().toISOString(),
      slotAt: new Date(slot).toISOString(),
      durationMs: null,
      status: 'running',
      outcome: null,
      error: null,
      isManual,
    })
    const request = { input: schedule.prompt, locale: schedule.locale }
    const turn = await beginTurn(stores, turns, conversation, request)
    void turns
      .ended(conversation.id)
      .then(() => finish(run, turn.events.at(-1)))
      .catch((error: unknown) => console.error('A scheduled run could not be written down:', error))
    return conversation.id
  }

  async function finish(run: ScheduleRun, end: TurnEvent | undefined) {
    if (!schedules.get(run.scheduleId)) return
    const result = resultOf(end, wordsFor(schedules.get(run.scheduleId)))
    const durationMs = Date.now() - Date.parse(run.startedAt)
    await scheduleRuns.put({ ...run, ...result, durationMs })
    const old = runsOf(run.scheduleId).slice(RUNS_KEPT)
    if (old.length > 0) await scheduleRuns.remove((one) => old.includes(one))
    const schedule = schedules.get(run.scheduleId)
    if (!schedule || result.status === 'cancelled') return
    const failures = result.status === 'failed' ? schedule.consecutiveFailures + 1 : 0
    const pauses = schedule.state === 'active' && failures >= FAILURES_BEFORE_PAUSE
    await schedules.put({
      ...schedule,
      consecutiveFailures: failures,
      ...(pauses ? { state: 'auto_paused', autoPausedAt: new Date().toISOString() } : {}),
    })
    await tell(schedule, run, result)
  }

  async function tell(schedule: Schedule, run: ScheduleRun, { status, outcome }: Result) {
    const succeeded = status === 'success'
    const wish = succeeded ? 'schedule_notify_succeeded' : 'schedule_notify_failed'
    if (stores.settings.value(wish) !== 'true') return
    const kind = succeeded ? 'succeeded' : outcome === 'stopped_at_limit' ? 'stopped' : 'failed'
    await stores.notices.put({
      id: randomUUID(),
      kind: `scheduled_run.${kind}`,
      subject: `${schedule.title}, ${dayAndTime(schedule, run.slotAt)}`,
      createdAt: new Date().toISOString(),
      readAt: null,
      target: { conversationId: run.conversationId, scheduleId: schedule.id },
    })
  }

  async function startDue(schedule: Schedule, due: number, now: number) {
    if (schedule.cadence === 'once') {
      const missed = now - due > ONCE_GRACE_MS
      const fields = missed
        ? ({ state: 'missed', missedRuns: 1 } as const)
        : ({ state: 'done' } as const)
      await schedules.put({ ...schedule, ...fields })
      if (!missed) await start(schedule, due, false)
      return
    }
    let latest = due
    let missedRuns = schedule.missedRuns
    let next = runAfter(schedule, due)
    while (next !== null && next <= now) {
      latest = next
      missedRuns += 1
      next = runAfter(schedule, next)
    }
    const isTooLate = now - latest > CATCH_UP_MS
    if (isTooLate) missedRuns += 1
    const nextRunAt = next === null ? null : new Date(next).toISOString()
    await schedules.put({ ...schedule, missedRuns, nextRunAt })
    if (!isTooLate) await start(schedule, latest, false)
  }

  /**
   * A clock that is ahead for a minute takes the next run along. Where the clock is behind what it has
   * shown before, the clock is wrong, and not the run.
   */
  async function bringBack(schedule: Schedule, due: number, now: number) {
    if (now < Date.parse(schedule.createdAt)) return
    const next = earlierRun(schedule, due, now)
    // What it had missed by then is no true count.
    if (next === null) return
    await schedules.put({ ...schedule, nextRunAt: new Date(next).toISOString(), missedRuns: 0 })
  }

  return {
    runsOf,
    async forget(scheduleId) {
      await scheduleRuns.remove((run) => run.scheduleId === scheduleId)
      for (const { id, scheduledId } of conversations.list()) {
        if (scheduledId === scheduleId) await conversations.update(id, { scheduledId: null })
      }
    },
    run: async (schedule) => (isRunning(schedule) ? null : start(schedule, Date.now(), true)),
    async runDue(now = Date.now()) {
      for (const { id } of schedules.all()) {
        const schedule = schedules.get(id)
        if (schedule?.state !== 'active' || isRunning(schedule)) continue
        if (lostItsProject(schedule, projects)) {
          await schedules.put({ ...schedule, state: 'paused' })
          continue
        }
        const due = Date.parse(schedule.nextRunAt ?? '')
        if (due <= now) await startDue(schedule, due, now)
        else await bringBack(schedule, due, now)
      }
    },
  }
}

type Result = Pick<ScheduleRun, 'status' | 'outcome' | 'error'>

/** Tells the runs of one schedule apart. */
const dayAndTime = ({ locale, timezone }: Schedule, at: string) =>
  new Intl.DateTimeFormat(locale, {
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    timeZone: timezone,
  }).format(Date.parse(at))

const wordsFor = (schedule: Schedule | undefined) => textsIn(localeOf(schedule?.locale)).runs

function resultOf(end: TurnEvent | undefined, words: Texts['runs']): Result {
  if (end?.type === 'response.cancelled') return { status: 'cancelled', outcome: null, error: null }
  if (end?.type !== 'response.completed') {
    const error = asText(end?.error) || words.noAnswer
    return { status: 'failed', outcome: 'failed_during_execution', error }
  }
  const limited = isRecord(end.response) && end.response.status === 'incomplete'
  return limited
    ? { status: 'failed', outcome: 'stopped_at_limit', error: words.limit }
    : { status: 'success', outcome: null, error: null }
}
