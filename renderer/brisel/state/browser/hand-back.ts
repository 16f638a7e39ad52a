/**
 * Gives a browser back to the agent. In a hosted page the browser's own frame has to do it, which may not be
 * there yet: then whoever asked waits for it.
 */
import { host } from '../../../platform/host'

type Outcome = 'sent' | 'unreachable'
type Send = (() => void) | null

/** By session. Null while the agent has the browser. */
const viewers = new Map<string, { readonly send: Send }>()
/** By session, who waits for a viewer. */
const waiting = new Map<string, Set<(outcome: Outcome) => void>>()

function settle(sessionId: string, outcome: Outcome): void {
  const waiters = waiting.get(sessionId) ?? []
  waiting.delete(sessionId)
  for (const tell of waiters) tell(outcome)
}

/** A viewer says how it is handed back. Gives back how to end that. */
export function registerHandBack(sessionId: string | null, send: Send): () => void {
  if (!sessionId) return () => {}
  const own = { send }
  viewers.set(sessionId, own)
  if (waiting.has(sessionId)) {
    send?.()
    settle(sessionId, 'sent')
  }
  return () => {
    if (viewers.get(sessionId) === own) viewers.delete(sessionId)
  }
}

export async function requestHandBack(
  sessionId: string | null,
  { isInApp, handBack }: { isInApp: boolean; handBack: (id: string) => Promise<unknown> } = {
    isInApp: host.supportsInAppBrowser,
    handBack: host.inAppBrowser.handBack,
  },
): Promise<'sent' | 'waiting' | 'none'> {
  if (!sessionId) return 'none'
  if (isInApp) {
    await handBack(sessionId)
    return 'sent'
  }
  const viewer = viewers.get(sessionId)
  if (viewer) {
    viewer.send?.()
    return 'sent'
  }
  if (!waiting.has(sessionId)) waiting.set(sessionId, new Set())
  return 'waiting'
}

export const waitForHandBack = (sessionId: string): Promise<Outcome> =>
  new Promise((resolve) => {
    const waiters = waiting.get(sessionId)
    if (waiters) waiters.add(resolve)
    else resolve('sent')
  })

/** Nobody will see this browser soon. */
export const abandonHandBack = (sessionId: string | null): void => {
  if (sessionId) settle(sessionId, 'unreachable')
}
