/**
 * What goes on in each task right now. All of it hangs on one object a task, so that a task which gets
 * another id in the middle of its turn takes everything along, and whoever holds the object never
 * writes into an id that is gone.
 */
import { useCallback } from 'react'
import { createStore, useStore } from '../../../lib/store'
import type { StreamController } from '../../api/turns'
import type { QueuedMessage, TurnActivity, TurnStep } from '../../lib/turn/types'
import { releaseConversationId } from './held-ids'

/** A turn whose events arrive in this window. */
export interface LiveTurn {
  readonly controller: StreamController
  activity: TurnActivity
  /** Questions that the server no longer takes an answer to. */
  readonly closedQuestions: Set<string>
}

export type TurnOutcome =
  | { readonly ok: true; readonly answer: string; readonly taskId: string }
  | { readonly ok: false; readonly error: string }

/** An exchange that was to be deleted, until a page of the history tells whether it is gone. */
export interface PendingTurnDeletion {
  readonly ids: readonly string[]
  readonly beforeId: string | null
}

/** How often the server did not list a turn that this window follows. */
export interface MissState {
  readonly misses: number
  readonly wasListed: boolean
  readonly lastMissAt: number
}
export const NO_MISSES: MissState = { misses: 0, wasListed: false, lastMissAt: 0 }

export interface TaskWork {
  /** The task's id as it is now. */
  id: string
  /** A task that has only begun is called by its first message there. */
  idOnServer: string | null
  turn: LiveTurn | null
  /** The message that is on its way, until its turn streams. */
  sending: QueuedMessage | null
  /** Resolves to whether the turn was stopped. */
  stopping: Promise<boolean> | null
  isDeletingTurn: boolean
  /** Failed turns that are being looked up in the history. */
  readonly settles: Set<Promise<unknown>>
  /** Grows with each turn, failure and stop: what was asked before then must not be written. */
  generation: number
  isRecovering: boolean
  pendingDeletion: PendingTurnDeletion | null
  /** They wait for the end of the turn that runs, or that is about to. */
  readonly waiters: Set<(outcome: TurnOutcome) => void>
  misses: MissState
  /** The place in the history from which older messages could not be had. */
  failedCursor: string | null
}

/** Under each id that a task ever had. */
const works = new Map<string, TaskWork>()

export function workOf(id: string): TaskWork {
  const known = works.get(id)
  if (known) return known
  const work: TaskWork = {
    id,
    idOnServer: null,
    turn: null,
    sending: null,
    stopping: null,
    isDeletingTurn: false,
    settles: new Set(),
    generation: 0,
    isRecovering: false,
    pendingDeletion: null,
    waiters: new Set(),
    misses: NO_MISSES,
    failedCursor: null,
  }
  works.set(id, work)
  return work
}

export const allWork = (): readonly TaskWork[] => [...new Set(works.values())]

/** The id that a task has now, for callers that may still hold an earlier one. */
export const currentIdOf = (id: string): string => works.get(id)?.id ?? id

/** Whatever the server tells of a task that has only begun is found by the name that it has there. */
export function nameOnServer(work: TaskWork, id: string): void {
  work.idOnServer = id
  if (!works.has(id)) works.set(id, work)
}

/** Files a task's work under its new id. What another object held there has lost its task. */
export function renameWork(work: TaskWork, id: string): void {
  const other = works.get(id)
  if (other && other !== work) other.turn?.controller.abort()
  works.set(id, work)
  work.id = id
}

/** A turn is under way here: a message now joins it or waits. */
export const hasLiveTurnHere = (work: TaskWork): boolean =>
  Boolean(work.turn || work.stopping || work.isDeletingTurn || work.settles.size > 0)

/** The turn is on its way out and takes nothing more. */
export const isTurnEnding = (work: TaskWork): boolean =>
  Boolean(work.stopping || work.isDeletingTurn || work.settles.size > 0)

/** This window follows a turn, or is about to. */
export const isFollowed = (work: TaskWork): boolean => Boolean(work.turn ?? work.sending)

export const isBusy = (work: TaskWork): boolean => hasLiveTurnHere(work) || isFollowed(work)

/**
 * A message has to wait. While a lost turn is looked for, the server may still be at it: it would refuse the
 * message, or never get it.
 */
export const mustWait = (work: TaskWork): boolean => isBusy(work) || work.isRecovering

/** The steps of the running turn. */
export const liveSteps = (work: TaskWork): readonly TurnStep[] => work.turn?.activity.steps ?? []

/** A message does not go out now. Another one may be on its way already. */
export function keepBack(work: TaskWork, message: QueuedMessage): void {
  if (work.sending === message) work.sending = null
}

/** Begins to follow a turn. Another one that was followed here is let go. */
export function registerTurn(work: TaskWork, turn: LiveTurn): void {
  if (work.turn !== turn) work.turn?.controller.abort()
  work.turn = turn
  work.sending = null
  work.generation += 1
  work.misses = NO_MISSES
}

/** Lets go of the turn that is followed. Its callbacks are not heard any more. */
export function takeTurn(work: TaskWork): LiveTurn | null {
  const { turn } = work
  work.turn = null
  turn?.controller.abort()
  // A task that no turn has told of stays this window's own.
  if (turn && turn.activity.status !== 'pending') releaseConversationId(work.id)
  return turn
}

export function settleWaiters(work: TaskWork, outcome: TurnOutcome): void {
  const waiting = [...work.waiters]
  work.waiters.clear()
  for (const tell of waiting) tell(outcome)
}

// --- What screens show of it ----------------------------------------------------------------

/** The tasks in which a turn runs, here or on the server alone. */
export const inFlightIds = createStore<ReadonlySet<string>>(new Set())

/** Whether a turn runs in a task, wherever it was begun. Whoever needs to know asks this. */
export function isRunning(id: string): boolean {
  const work = works.get(id)
  return inFlightIds.get().has(work?.id ?? id) || (work !== undefined && isFollowed(work))
}

/** The same for what is drawn: another function each time that the answer of a task may have changed. */
export function useRunning(): typeof isRunning {
  const running = useStore(inFlightIds)
  return useCallback((id) => running.has(id) || isRunning(id), [running])
}

/** The tasks whose older messages are being loaded. */
export const loadingEarlierIds = createStore<ReadonlySet<string>>(new Set())
/** By task, the message whose exchange is being deleted. */
export const deletingMessages = createStore<ReadonlyMap<string, string>>(new Map())

type IdStore = typeof inFlightIds

export function addId(store: IdStore, id: string): void {
  if (!store.get().has(id)) store.set(new Set([...store.get(), id]))
}

export function removeId(store: IdStore, id: string): void {
  if (store.get().has(id)) store.set(new Set([...store.get()].filter((one) => one !== id)))
}
