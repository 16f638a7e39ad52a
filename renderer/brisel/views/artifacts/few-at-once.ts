/** How many questions about single artifacts go to the server at a time. */
const AT_ONCE = 4

export interface FewAtOnce<Key> {
  /** Asks once for each key. */
  readonly add: (key: Key) => void
  /** Nobody waits any more: what has not begun is dropped. */
  readonly clear: () => void
}

/** Works through a queue with a few hands, so that a long list does not flood the server. */
export function fewAtOnce<Key>(ask: (key: Key) => Promise<unknown>): FewAtOnce<Key> {
  const queue = new Set<Key>()
  const running = new Set<Key>()
  const pump = () => {
    for (const key of queue) {
      if (running.size >= AT_ONCE) return
      queue.delete(key)
      running.add(key)
      void ask(key)
        .catch(() => null)
        .finally(() => {
          running.delete(key)
          pump()
        })
    }
  }
  return {
    add(key) {
      if (running.has(key)) return
      queue.add(key)
      pump()
    },
    clear: () => queue.clear(),
  }
}
