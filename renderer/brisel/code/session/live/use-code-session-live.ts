import { useEffect } from 'react'
import { lookAgain } from '../../../../lib/page/look-again'
import { createStore, useStore } from '../../../../lib/store'
import {
  NOTHING_LIVE,
  NO_EVENTS,
  SessionFollower,
  type LiveEvents,
  type LiveSession,
} from './follower'

/** The coding task that is open, as it is right now. */
const live = {
  session: createStore<LiveSession>(NOTHING_LIVE),
  events: createStore<LiveEvents>(NO_EVENTS),
}
let follower: SessionFollower | null = null

function follow(sessionId: string): () => void {
  const own = new SessionFollower(sessionId, live)
  follower = own
  own.start()
  return () => {
    own.end()
    if (follower === own) follower = null
  }
}

/**
 * Follows a coding task for as long as it is called with its id. While the workspace is hidden, what is
 * known of the task stays as it is. Its events are told by `useCodeEvents`.
 */
export function useCodeSessionLive(sessionId: string | null, active = true): LiveSession {
  useEffect(
    () => (active && sessionId !== null ? follow(sessionId) : undefined),
    [sessionId, active],
  )
  return useLiveSession(sessionId)
}

/** What is known of a task while the workspace follows it. */
export function useLiveSession(sessionId: string | null): LiveSession {
  const session = useStore(live.session)
  return session.sessionId === sessionId ? session : NOTHING_LIVE
}

/** What happened in the task that is followed. It changes with every frame while the agent speaks. */
export function useCodeEvents(sessionId: string): LiveEvents {
  const events = useStore(live.events)
  return events.sessionId === sessionId ? events : NO_EVENTS
}

/** What a person did to the task that is open shows at once. */
export const refreshLiveSession = async (keepsFiles?: boolean): Promise<void> =>
  follower?.refresh(keepsFiles)

const LOOK_MS = 5000

/** For who looks at the task's changes: people write files with programs of their own, and no event tells of it. */
export function useFreshChanges(): void {
  useEffect(() => {
    let isLooking = false
    let restsUntil = 0
    const look = async () => {
      const start = performance.now()
      if (isLooking || start < restsUntil) return
      isLooking = true
      await follower?.refreshReview()
      isLooking = false
      // In a large project this is work, and must not go on all the time.
      restsUntil = performance.now() + 4 * (performance.now() - start)
    }
    void look()
    return lookAgain(look, LOOK_MS)
  }, [])
}
