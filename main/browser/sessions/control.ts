import { BridgeError } from '../../../shared/browser/contract'
import type { HandOverWaitFor } from '../../../shared/browser/requests'
import { diagnostic } from '../../../shared/diagnostics'
import type { BrowserControl } from '../../../shared/ipc-records'
import { unlessTakenOver } from '../tab-limits'
import type { LoginRequest } from '../tab-types'
import { watchTick } from './hand-over-watch'
import { activeTab, emitState, type TaskSession } from './task-session'

// Only the agent hands the browser to the person, and only the person hands it back: by themselves, or
// by having done what the hand-over waits for.

type Change = Pick<BrowserControl, 'holder' | 'reason' | 'by'> & {
  readonly waitFor?: HandOverWaitFor
}

/** Changes who drives. It holds from this moment, whatever runs or waits. */
export function setControl(session: TaskSession, { waitFor, ...change }: Change): BrowserControl {
  const since = session.home.now()
  session.control = { ...change, since, seq: session.control.seq + 1 }
  session.turn.abort()
  session.turn = new AbortController()
  session.watch =
    change.holder === 'human' && waitFor
      ? { waitFor, handedAt: since, before: null, lastKey: null }
      : null
  session.home.watchesChanged()
  if (change.holder === 'human') stopAgent(session)
  emitState(session)
  return { ...session.control }
}

/** Ends the agent's steps, and remembers which fields are secret before the person shows one. */
function stopAgent({ tabs }: TaskSession): void {
  const attempt = (event: string, act: () => void) => {
    try {
      act()
    } catch (error) {
      diagnostic('main.browser-sessions', 'WARNING', event, error)
    }
  }
  for (const { view } of tabs) {
    attempt('browser_sessions_could_not_stop_a_step', () => view.abortInput())
    attempt('browser_sessions_could_not_watch_secret_fields', () => view.watchSecrets())
  }
}

export const personHolds = ({ control }: TaskSession): boolean =>
  control.holder === 'human' && control.by === 'person'

/** Keeps the agent out while the person drives. */
export function requireAgentHolds({ control: { holder, reason } }: TaskSession): void {
  if (holder === 'human')
    throw new BridgeError(
      'human_in_control',
      reason ? `The person is using the browser (${reason}).` : 'The person is using the browser.',
    )
}

/** What the agent reads counts only if nobody took the browser meanwhile. */
export async function agentRead<Answer>(
  session: TaskSession,
  read: () => Promise<Answer>,
): Promise<Answer> {
  const answer = await readUndisturbed(session, read)
  if (answer) return answer.read
  throw new BridgeError('human_in_control', 'The browser passed to the person during the read.')
}

/** Null as soon as control changes: a page that waits for the person would answer late, or never. */
export async function readUndisturbed<Answer>(
  { turn: { signal } }: TaskSession,
  read: () => Promise<Answer>,
): Promise<{ readonly read: Answer } | null> {
  try {
    const answer = await unlessTakenOver(signal, read)
    return signal.aborted ? null : { read: answer }
  } catch (error) {
    if (signal.aborted) return null
    throw error
  }
}

/** Forgets what a site asks the person for. Without an answer the site gets none. */
export function dropLogin(session: TaskSession): void {
  const { login } = session
  session.login = null
  login?.respond(null)
}

/** A site asks for a name and a password: only the person may answer. */
export function askLogin(session: TaskSession, request: LoginRequest): void {
  dropLogin(session)
  if (!session.isOpen) return request.respond(null)
  session.login = request
  setControl(session, {
    holder: 'human',
    reason: `${request.host} asks for a username and password.`,
    by: personHolds(session) ? 'person' : 'agent',
  })
}

export function handBack(session: TaskSession): void {
  if (session.control.holder !== 'human') return
  dropLogin(session)
  setControl(session, { holder: 'agent', reason: '', by: 'person' })
}

/** Looks whether the person has done what a hand-over waits for, and gives the browser back for them. */
export async function readWatched(session: TaskSession): Promise<void> {
  const { watch } = session
  if (!watch || session.login) return
  const page = await activeTab(session)
    .read(0, 0, 'element' in watch.waitFor)
    .catch(() => null)
  if (!page || session.watch !== watch || !session.isOpen) return
  const clock = { now: session.home.now(), lastPersonInputAt: session.lastPersonInputAt }
  if (watchTick(watch, page, clock)) handBack(session)
}
