/** Nobody wraps a text so early: these are lines of an address, or a greeting with a name below it. */
const SHORTEST_WRAPPED = 50
/** "Present: Ann, Ben". */
const NAMED = /^\S[^:：]{0,30}[:：]/

/** Whether the lines of a paragraph only end where the page did that it was written for. */
export const wasWrapped = (lines: readonly string[]): boolean =>
  !lines.every((line) => NAMED.test(line)) &&
  lines.every((line, at) => {
    const [next] = lines[at + 1]?.trim().split(' ') ?? []
    const isLong = line.length + (next?.length ?? 0) >= SHORTEST_WRAPPED
    // A line to sign on has no letters.
    return next === undefined || (isLong && /\p{L}/u.test(line))
  })
