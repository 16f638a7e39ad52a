/*
 * Feeds a series of looks at the server's list through the miss counter, each with the state that
 * the look before it gave, until one lets the turn go.
 */
import { expect, test } from 'vitest'
import { NO_MISSES } from '../store/work'
import { nextConversationMissState } from './in-flight'

/** Looks at a turn at these seconds, and answers at which one it is let go. */
function releasedAt(seconds: readonly number[], look: { listedAt?: number; produces?: boolean }) {
  let state = NO_MISSES
  for (const second of seconds) {
    const { state: next, release } = nextConversationMissState(state, {
      isListed: second === look.listedAt,
      hasProduced: look.produces ?? false,
      now: second * 1000,
    })
    if (release) return second
    state = next
  }
  return null
}

// In the third row, 6, 7 and 8 lie within four seconds of the miss at 5 and leave the state as it
// was. The misses that count are 5, 10, 15 and 20.
test.for([
  ['the fourth miss of a turn that was never listed', [5, 10, 15, 20, 25], {}, 20],
  ['the second miss of one that was', [5, 10, 15, 20], { listedAt: 5 }, 15],
  ['misses that lie close together, as one', [5, 6, 7, 8, 10, 15, 20], {}, 20],
  ['never, while it tells of work', [5, 10, 15, 20, 25, 30], { produces: true }, null],
] as const)('a turn is let go at %s', ([, seconds, look, expected]) => {
  expect(releasedAt(seconds, look)).toBe(expected)
})
