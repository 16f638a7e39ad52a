import type { ProviderError } from './model'

const PASSING = ['provider_overloaded', 'rate_limited']
/** Most limits count by the minute. */
const WAITS_MS = [2000, 4000, 8000, 16_000, 32_000]
export const MOST_PAUSES = WAITS_MS.length
const LONGEST_MS = 120_000

/**
 * How long to wait before the same request is made once more. Null where waiting is of no use.
 * @param attempt how often it has failed
 */
export function pauseAfter({ code, more }: ProviderError, attempt: number): number | null {
  const usual = WAITS_MS[attempt - 1]
  const asked = Number(more.retry_after) * 1000 || 0
  const isOfUse = PASSING.includes(code) && asked <= LONGEST_MS
  return usual !== undefined && isOfUse ? Math.max(usual, asked) : null
}
