/*
 * Ties the two side sessions to the life of a React component and turns their state into what the
 * page shows. useSides opens the sessions, loads them on mount and closes them on unmount.
 * useSideFacts subscribes to one session and reads it through factsOf, which hands out the same
 * object as long as its content has not changed.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { deepEqualJson } from '../../../../../shared/deep-equal'
import { SIDE_LABELS, type BySide, type Comparison } from '../../../lib/comparisons/comparison'
import {
  firstPromptText,
  summarizeComparisonTurns,
  visibleSideMessages,
  type TurnSummary,
} from '../../../lib/comparisons/turns'
import { openSideSession, type SideSession, type SideState } from './session'

/** Both conversations, for as long as their page is open. */
export function useSides(
  { sides }: Comparison,
  onRefused: (text: string) => void,
): BySide<SideSession> {
  // Created once, on the first render; later values of sides or onRefused do not reach the
  // sessions.
  const [sessions] = useState(() => ({
    a: openSideSession(sides.a, onRefused),
    b: openSideSession(sides.b, onRefused),
  }))
  useEffect(() => {
    const load = async () => {
      // One after the other. A side that fails answers false, so the next one is still loaded.
      for (const side of SIDE_LABELS) await sessions[side].load()
    }
    void load()
    return () => {
      for (const side of SIDE_LABELS) sessions[side].close()
    }
  }, [sessions])
  return sessions
}

/** What the page says of a side. It stays the same object while an answer grows. */
export interface SideFacts extends Pick<SideState, 'busy' | 'check' | 'error' | 'isGone'> {
  readonly isLoaded: boolean
  readonly prompt: string
  readonly turns: readonly TurnSummary[]
}

const known = new WeakMap<SideSession, { readonly state: SideState; readonly facts: SideFacts }>()

function factsOf(session: SideSession, turnCount?: number): SideFacts {
  const state = session.state.get()
  const before = known.get(session)
  // useSyncExternalStore needs the same snapshot for an unchanged store, or it would render
  // without end.
  if (before?.state === state) return before.facts
  const messages = visibleSideMessages(state.task?.messages ?? [], turnCount)
  const { busy, check, error, isGone } = state
  const next: SideFacts = {
    busy,
    check,
    error,
    isGone,
    isLoaded: state.task !== null,
    prompt: firstPromptText(messages),
    turns: summarizeComparisonTurns(messages),
  }
  // Streamed text makes a new state for each redraw, but facts that compare equal keep the old
  // object and cause no render.
  const facts = before && deepEqualJson(before.facts, next) ? before.facts : next
  known.set(session, { state, facts })
  return facts
}

export const useSideFacts = (session: SideSession, turnCount?: number): SideFacts =>
  useSyncExternalStore(session.state.subscribe, () => factsOf(session, turnCount))
