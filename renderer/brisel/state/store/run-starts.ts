/** Scheduled runs that were started here a moment ago, by their task. The server may not list them yet. */
const LISTED_WITHIN_MS = 30_000

const startedAt = new Map<string, number>()

export const noteRunStart = (taskId: string): void => void startedAt.set(taskId, Date.now())
export const forgetRunStart = (taskId: string): void => void startedAt.delete(taskId)

/** @param listed the tasks that the server says to be running: they need no memory any more */
export function runsStarting(listed: ReadonlySet<string>): readonly string[] {
  for (const [id, time] of startedAt) {
    if (listed.has(id) || Date.now() - time > LISTED_WITHIN_MS) startedAt.delete(id)
  }
  return [...startedAt.keys()]
}
