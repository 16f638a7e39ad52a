/**
 * Of several things that go on at once, the latest counts. Each call begins one, and answers how to find
 * out whether another has begun since.
 */
export function createLatest(): () => () => boolean {
  let count = 0
  return () => {
    count += 1
    const own = count
    return () => own === count
  }
}
