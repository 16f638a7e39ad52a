/** Who has a browser, and what follows when the person gives it back. */
import type { BrowserState } from '../../../../shared/ipc-records'
import { endAll } from '../../../lib/end-all'
import { createStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { sendInTask } from '../send/follow-up'
import { tellUnsent } from '../send/tell-unsent'
import { findTask } from '../store/tasks'
import { currentIdOf, inFlightIds, isRunning, workOf } from '../store/work'

export interface BrowserHolder {
  readonly holder: 'agent' | 'human'
  readonly reason: string
  /** The agent sees by itself when the person is done. */
  readonly isWatching: boolean
}

/** For the agent, which reads English whatever the person speaks. */
const CARRY_ON = 'Done: I handed the browser back to you. Carry on from where you stopped.'

/** What the desktop told last of each browser. */
export const browserStates = createStore<ReadonlyMap<string, BrowserState>>(new Map())
/** By session, who has it. */
export const browserHolders = createStore<ReadonlyMap<string, BrowserHolder>>(new Map())

/** The tasks that stand still since the person has their browser, by session. */
const interrupted = new Map<string, string>()
const continuing = new Set<string>()

const LONGEST_REASON = 300

/** @param taskId the task to which the browser belongs, as far as that is known */
export function hearHolder(sessionId: string, told: BrowserHolder, taskId: string | null): void {
  const before = browserHolders.get().get(sessionId)?.holder ?? 'agent'
  const holder = { ...told, reason: told.reason.slice(0, LONGEST_REASON) }
  browserHolders.set(new Map(browserHolders.get()).set(sessionId, holder))
  if (holder.holder === before) return
  if (holder.holder === 'human') {
    if (taskId !== null && isRunning(taskId)) interrupted.set(sessionId, taskId)
    return
  }
  const waiting = interrupted.get(sessionId)
  interrupted.delete(sessionId)
  if (waiting !== undefined) void continueTask(waiting)
}

/** Tells the agent that the browser is its own again, unless it is at work anyway. */
export async function continueTask(taskId: string): Promise<void> {
  const id = currentIdOf(taskId)
  const targetTask = findTask(id)
  if (!targetTask || isRunning(id) || continuing.has(id)) return
  continuing.add(id)
  try {
    await sendInTask(CARRY_ON, [], { targetTask, skipPendingAnswer: true })
  } catch (error) {
    tellUnsent(error)
  } finally {
    continuing.delete(id)
  }
}

/** A turn that the person stopped is not to go on by itself. */
function forgetStopped(): void {
  for (const [sessionId, taskId] of interrupted) {
    if (workOf(taskId).stopping) interrupted.delete(sessionId)
  }
}

/** @param taskOf the task that a browser belongs to */
export const watchBrowserStates = (taskOf: (sessionId: string) => string | null): (() => void) =>
  endAll([
    inFlightIds.subscribe(forgetStopped),
    host.inAppBrowser.onState((state) => {
      const { sessionId, control, watching = false } = state
      browserStates.set(new Map(browserStates.get()).set(sessionId, state))
      hearHolder(sessionId, { ...control, isWatching: watching }, taskOf(sessionId))
    }),
  ])
