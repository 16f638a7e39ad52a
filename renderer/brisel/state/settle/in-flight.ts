/** Asks the server which turns run, and notices those that ended out of this window's sight. */
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { fetchInFlightList } from '../../api/turns'
import { holdMessagesOf } from './held-messages'
import { joinTurn, loseTurn } from './turn-ends'
import { runsStarting } from '../store/run-starts'
import { refreshHealth } from '../store/server'
import { changeTask } from '../store/tasks'
import {
  NO_MISSES,
  addId,
  allWork,
  inFlightIds,
  isFollowed,
  workOf,
  type MissState,
} from '../store/work'
import { refreshSettledConversation } from '../data/history'

const POLL_EVERY_MS = 5000
/** Misses that lie closer together count as one. */
const MISS_SPACING_MS = 4000
const MISSES_ONCE_LISTED = 2
const MISSES_NEVER_LISTED = 4

interface Look {
  readonly isListed: boolean
  /** The turn has told of work, so it did begin. */
  readonly hasProduced: boolean
  readonly now: number
}

export interface MissDecision {
  readonly state: MissState
  /** The turn is gone. */
  readonly release: boolean
}

/** What it means that the server lists a turn that is followed here, or does not. */
export function nextConversationMissState(
  last: MissState,
  { isListed, hasProduced, now }: Look,
): MissDecision {
  if (isListed) return { state: { ...NO_MISSES, wasListed: true }, release: false }
  if (!last.wasListed && hasProduced) return { state: NO_MISSES, release: false }
  const most = last.wasListed ? MISSES_ONCE_LISTED : MISSES_NEVER_LISTED
  if (last.misses > 0 && now - last.lastMissAt < MISS_SPACING_MS) {
    return { state: last, release: last.misses >= most }
  }
  const misses = last.misses + 1
  return { state: { ...last, misses, lastMissAt: now }, release: misses >= most }
}

let isPolling = false

export async function pollInFlight(): Promise<void> {
  if (isPolling) return
  isPolling = true
  const before = inFlightIds.get()
  const list = await fetchInFlightList().finally(() => {
    isPolling = false
  })
  if (!list) {
    // A server may run and answer nobody: people must see that before they wait for the agent.
    void refreshHealth()
    return
  }
  const listed = new Set(list.map((turn) => turn.conversation_id))
  releaseLostTurns(listed)
  const now = inFlightIds.get()
  // The answer may still name a turn whose end was told here meanwhile.
  const running = [...listed].filter((id) => now.has(id) || !before.has(id))
  const followed = allWork().filter(isFollowed)
  const next = new Set([...running, ...followed.map(({ id }) => id), ...runsStarting(listed)])
  const begun = running.filter((id) => !now.has(id))
  for (const id of begun) {
    changeTask(id, (task) => ({ ...task, status: 'active' }))
    // Only the turn itself tells whether the agent works or waits for the person.
    holdMessagesOf(id)
    void joinTurn(workOf(id))
  }
  const ended = [...now].filter((id) => !next.has(id))
  if (ended.length > 0 || next.size !== now.size) inFlightIds.set(next)
  for (const id of ended) {
    // The next look asks again.
    if (!(await refreshSettledConversation(id))) addId(inFlightIds, id)
  }
}

function releaseLostTurns(listed: ReadonlySet<string>): void {
  for (const work of allWork()) {
    if (!work.turn || work.sending) continue
    const { steps, bodyText } = work.turn.activity
    const { state, release } = nextConversationMissState(work.misses, {
      isListed: listed.has(work.id),
      hasProduced: steps.length > 0 || bodyText !== '',
      now: Date.now(),
    })
    work.misses = state
    if (release) loseTurn(work)
  }
}

/** Polls while anything runs. Gives back how to end it. */
export function watchInFlight(): () => void {
  const look = () => void pollInFlight()
  const timer = setInterval(() => {
    if (inFlightIds.get().size > 0) look()
  }, POLL_EVERY_MS)
  look()
  return endAll([() => clearInterval(timer), onEvent(window, 'focus', look)])
}
