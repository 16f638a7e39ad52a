import type { JsonRecord } from '../../shared/json'
import type { EventChannel } from '../../node/http/replies'

/** Who listens to what. A channel that closed is forgotten. */
export function openFeeds() {
  const channels = new Map<string, Set<EventChannel>>()
  return {
    send(name: string, event: JsonRecord): void {
      for (const channel of channels.get(name) ?? []) channel.send(event)
    },
    listen(name: string, channel: EventChannel): () => void {
      const listeners = channels.get(name) ?? new Set()
      channels.set(name, listeners.add(channel))
      return () => {
        listeners.delete(channel)
        if (listeners.size === 0 && channels.get(name) === listeners) channels.delete(name)
      }
    },
    /** For what is no more: who asks for it again hears so. */
    end(name: string): void {
      for (const channel of channels.get(name) ?? []) channel.end()
    },
  }
}
