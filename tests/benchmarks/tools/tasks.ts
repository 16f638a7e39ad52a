/** What a person feels: no work of the page's thread may take longer in one go. */
export const LONGEST_TASK_MS = 50
/** Short tasks do not make a long one better: only the longest of each moment counts. */
const MOMENT_MS = 100

/** Work of a page's thread in one go, in its own time: other programs do not count. */
export interface Task {
  readonly at: number
  readonly ms: number
}

/** The value that so large a part of all is below. */
export const valueAt = (part: number, values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * part)] ?? 0

export function longestAt95(tasks: readonly Task[]): number {
  const longest = new Map<number, number>()
  for (const { at, ms } of tasks) {
    const moment = Math.floor(at / MOMENT_MS)
    longest.set(moment, Math.max(longest.get(moment) ?? 0, ms))
  }
  return valueAt(0.95, [...longest.values()])
}
