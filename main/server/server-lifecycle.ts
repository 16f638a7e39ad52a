import { AsyncLocalStorage } from 'node:async_hooks'
import { defer } from '../system/defer'

/**
 * One queue for everything that changes the local server's life: starts, stops, whole installs and
 * updates. Re-entrant, so that an install can stop and start the server without waiting for itself.
 */
interface Scope {
  /** False once the scope has ended: timers and loose work born in it must queue like anyone else. */
  open: boolean
}

const scopes = new AsyncLocalStorage<Scope>()
let tail: Promise<void> = Promise.resolve()

/**
 * Installs and updates enter it before they look at what is installed, and hold it until the new
 * server is proved or the old one is back.
 */
export async function withServerLifecycle<T>(operation: () => Promise<T>): Promise<T> {
  if (scopes.getStore()?.open) return operation()

  const previous = tail
  const scope: Scope = { open: true }
  const turn = defer()
  tail = turn.settled
  await previous
  try {
    return await scopes.run(scope, operation)
  } finally {
    scope.open = false
    turn.settle()
  }
}

/** Runs what only happens to begin within somebody's turn, and must wait for one of its own. */
export const outsideOfTurn = <T>(operation: () => T): T => scopes.run({ open: false }, operation)
