/** What the local server said of itself last. */
import { createStore } from '../../../lib/store'
import { fetchHealth, type Health } from '../../api/core'

export const health = createStore<Health>({ status: 'offline', vekko_available: false })
export const isServerOnline = createStore(false)

/** Calls each time when the server is back, until the returned function is called. */
export const onServerBack = (act: () => void): (() => void) =>
  isServerOnline.subscribe(() => {
    if (isServerOnline.get()) act()
  })

export async function refreshHealth(): Promise<Health> {
  const answer = await fetchHealth()
  isServerOnline.set(answer.status === 'ok')
  health.set(answer)
  return answer
}

/**
 * Whether a model provider is set up, so that a message can be sent. A server that is just out of
 * reach is judged by what it said before: the send itself tells of the lost connection.
 */
export async function canSend(): Promise<boolean> {
  const answer = await fetchHealth()
  isServerOnline.set(answer.status === 'ok')
  if (answer.status !== 'offline') health.set(answer)
  return health.get()['config_ready'] !== false
}

/** What people call the agent. */
export const agentLabel = createStore('Vekko')
