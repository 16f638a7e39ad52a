import { stat } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

/** So long one disk may keep the lists of all others waiting. */
const PATIENCE_MS = 1000

/** When files were changed, by their paths: 0 for those that are not there. */
type Times = ReadonlyMap<string, number>

/** One file that cannot be looked at hides no others. */
const changedAt = (path: string) =>
  stat(path).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  )

/**
 * Looks when the files of a project were changed. Its disk may be slow, or not answer at all, and the server
 * has only a few hands: one looks there, and tells later lists what it finds.
 */
export function openChangeTimes(look = changedAt) {
  const known = new Map<string, Times>()
  const late = new Set<string>()

  async function lookAt(home: string, paths: readonly string[]): Promise<Times> {
    const times = new Map<string, number>()
    for (const path of paths) times.set(path, await look(path))
    known.set(home, times)
    return times
  }

  /** @returns what is known of the files: of a disk that is late, what it told before */
  return async (home: string, paths: readonly string[]): Promise<Times> => {
    const before = known.get(home) ?? new Map()
    if (late.has(home)) return before
    const looking = lookAt(home, paths)
    const times = await Promise.race([looking, wait(PATIENCE_MS, null, { ref: false })])
    if (times) return times
    late.add(home)
    void looking.then(() => late.delete(home))
    return before
  }
}
