import { oneAtATime } from '../shared/queues'

/** Values in memory that a write keeps on the disk. */
export interface WrittenMap<V> {
  readonly all: ReadonlyMap<string, V>
  /** How often something was changed. */
  readonly changes: () => number
  /**
   * Counts at once, so that whoever reads next builds on it. What the disk then refuses is taken back:
   * nothing is listed that a restart would lose. Undefined takes a value away.
   */
  readonly change: (values: ReadonlyMap<string, V | undefined>) => Promise<void>
}

/** @param write stores the values as they are now, at least those that changed */
export function writtenMap<V>(
  known: Iterable<readonly [string, V]>,
  write: (all: ReadonlyMap<string, V>, changed: readonly string[]) => Promise<void>,
): WrittenMap<V> {
  const all = new Map(known)
  const stored = new Map(all)
  const inTurn = oneAtATime()
  let changes = 0
  return {
    all,
    changes: () => changes,
    change(values) {
      changes += 1
      for (const [key, value] of values) put(all, key, value)
      return inTurn(async () => {
        const changed = [...values.keys()]
        // Who came after this change has its place taken already.
        const newest = changed.map((key) => [key, all.get(key)] as const)
        try {
          await write(all, changed)
          for (const [key, value] of newest) put(stored, key, value)
        } catch (error) {
          changes += 1
          for (const [key, value] of values) {
            if (all.get(key) === value) put(all, key, stored.get(key))
          }
          throw error
        }
      })
    },
  }
}

function put<V>(map: Map<string, V>, key: string, value: V | undefined): void {
  if (value === undefined) map.delete(key)
  else map.set(key, value)
}
