/*
 * Asks for the coding sessions every five seconds while notices are on and nobody has the tasks in
 * view, and shows a desktop notification where a session has news since the last snapshot. That
 * snapshot, `seen`, is replaced while the person looks, after a poll that got an answer, and when
 * notices are turned on, so each comparison starts from what was last known. Whether notices are
 * on is held together with the scope it was asked for, so another account finds them off without
 * any reset.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { type PlainTextKey, useTexts } from '../../../lib/i18n'
import { showDesktopNotification } from '../../../lib/page/desktop-notifications'
import { isWindowVisible } from '../../../lib/page/window-visibility'
import { codingApi } from '../../api/coding/client'
import type { CodingSession } from '../../api/coding/records/session'
import { attentionNotificationText } from './task-attention'

const POLL_MS = 5000

type Snapshots = ReadonlyMap<string, CodingSession>
const snapshotsOf = (sessions: readonly CodingSession[]): Snapshots =>
  new Map(sessions.map((session) => [session.id, session]))

interface WatchedTasks {
  readonly sessions: readonly CodingSession[]
  /** The workspace for code is in view. */
  readonly isActive: boolean
  /** Names the account whose tasks they are. For another one they are off again. */
  readonly scope: string
  readonly onSelect: (id: string) => void
}

interface TaskNotifications {
  readonly isOn: boolean
  /** Why they could not be turned on. */
  readonly problem: string
  readonly toggle: () => void
}

type Problem = Extract<PlainTextKey<'code'>, `taskAttention.bar.${string}`>
interface Held {
  readonly scope: string
  readonly isOn: boolean
  readonly problem?: Problem
}

async function findProblem(): Promise<Problem | undefined> {
  // Read as a property, a missing Notification is undefined; as a bare name it would throw.
  const { Notification } = globalThis
  if (!Notification) return 'taskAttention.bar.unavailable'
  try {
    // The system is asked only while the choice is open. An earlier yes or no is taken as it
    // stands.
    const isOpen = Notification.permission === 'default'
    const permission = isOpen ? await Notification.requestPermission() : Notification.permission
    return permission === 'granted' ? undefined : 'taskAttention.bar.denied'
  } catch {
    return 'taskAttention.bar.failed'
  }
}

/** Messages of the system about coding tasks, for people who are elsewhere. Off until they are asked for. */
export function useTaskNotifications(tasks: WatchedTasks): TaskNotifications {
  const { sessions, isActive, scope } = tasks
  const t = useTexts('code')
  const [held, setHeld] = useState<Held>({ scope, isOn: false })
  const { isOn, problem } = held.scope === scope ? held : { isOn: false, problem: undefined }
  // A ref, because a new snapshot must neither render again nor restart the timer.
  const seen = useRef<Snapshots>(new Map())
  const currentScope = useRef(scope)
  useEffect(() => {
    currentScope.current = scope
  }, [scope])

  // What people see happen is no news to them later.
  useEffect(() => {
    if (isActive && isWindowVisible()) seen.current = snapshotsOf(sessions)
  }, [sessions, isActive])

  const isLookedAt = useEffectEvent(() => isActive && isWindowVisible())
  const select = useEffectEvent((id: string) => tasks.onSelect(id))
  // Depends on `isOn` alone. The two effect events read the latest props, so new sessions from the
  // parent don't reset the five seconds.
  useEffect(() => {
    if (!isOn) return
    const open = new Map<string, () => void>()
    let isReading = false
    let isOver = false
    const tell = (session: CodingSession) => {
      const body = attentionNotificationText(seen.current.get(session.id), session)
      if (body === null) return
      // A second notice for the same task closes the first, so `open` holds at most one closer for
      // each id.
      open.get(session.id)?.()
      const close = showDesktopNotification({
        title: 'Verdile Code',
        body,
        tag: `code-task-${session.id}`,
        onOpen: () => {
          if (!isOver) select(session.id)
        },
      })
      open.set(session.id, close)
    }
    const look = async () => {
      // A read that takes longer than five seconds makes the next ticks pass, so answers can't
      // overtake each other.
      if (isReading || isLookedAt()) return
      isReading = true
      const latest = await codingApi.sessions().catch(() => null)
      isReading = false
      // After a failed read the old snapshot stays, and the next poll still compares with it.
      if (!latest || isOver) return
      // `tell` compares with `seen`, so the snapshot may be replaced only after the loop.
      for (const session of latest) tell(session)
      seen.current = snapshotsOf(latest)
    }
    const timer = setInterval(() => void look(), POLL_MS)
    return () => {
      isOver = true
      clearInterval(timer)
      for (const close of open.values()) close()
    }
  }, [isOn])

  const toggle = async () => {
    // Off at once, which also clears an earlier problem. If they were on, that is all.
    setHeld({ scope, isOn: false })
    if (isOn) return
    const found = await findProblem()
    // Somebody else may have signed in while the system asked.
    if (currentScope.current !== scope) return
    seen.current = snapshotsOf(sessions)
    setHeld({ scope, isOn: !found, problem: found })
  }
  return { isOn, problem: problem ? t(problem) : '', toggle: () => void toggle() }
}
