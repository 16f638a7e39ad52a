/** A time as servers and this page write it: milliseconds, or an ISO 8601 text. Null for others. */
export function parseTime(value: unknown): number | null {
  const time = typeof value === 'string' ? Date.parse(value) : value
  return typeof time === 'number' && Number.isFinite(time) ? time : null
}
