/*
 * Checks the decisions and the arithmetic of scrolling with plain numbers and short message lists.
 * Only the test of `ScrollStick` uses an element, and since that is never attached to the
 * document, its rectangles measure zero.
 */
import { expect, test } from 'vitest'
import type { DisplayMessage } from '../../../lib/turn/types'
import { activeTurnIndex, minimapGeometry, thinOut } from './minimap-turns'
import { chooseScrollAnchor, type AnchorSituation } from './scroll-anchor'
import { anchorTarget, ScrollStick } from './use-scroll-stick'

const user = (id: string): DisplayMessage => ({ id, role: 'user' })
const answer = (id: string): DisplayMessage => ({ id, role: 'assistant' })
/**
 * Matches `shown`: two messages, the first of them b. The height of 800 in `now` is 300 more,
 * which is the delta expected for older messages.
 */
const before = { taskId: 't', firstKey: 'b', messageCount: 2, scrollHeight: 500 }
const now = (messages: readonly DisplayMessage[], more: Partial<AnchorSituation> = {}) =>
  chooseScrollAnchor({
    taskId: 't',
    messages,
    previousAnchor: before,
    scrollHeight: 800,
    ...more,
  })

const shown = [user('b'), answer('c')]
test.each<[string, ReturnType<typeof now>, object]>([
  ['another task', now(shown, { taskId: 'u' }), { action: 'end' }],
  ['the first drawing', now(shown, { previousAnchor: null }), { action: 'end' }],
  ['older messages', now([user('a'), ...shown]), { action: 'hold', scrollHeightDelta: 300 }],
  ['a message sent', now([...shown, user('d')]), { action: 'sent' }],
  ['an answer', now([...shown, answer('d')]), { action: 'follow', scrollHeightDelta: 0 }],
  [
    'a task that got its id',
    now([...shown, user('d')], { taskId: 'u', renamedFrom: 't' }),
    { action: 'sent', anchor: { taskId: 'u', messageCount: 3 } },
  ],
])('the transcript after %s', (_, decision, expected) => {
  // Compares only the fields that the row names.
  expect(decision).toMatchObject(expected)
})

test('a sent turn stands at the top, with as much room below as that takes', () => {
  // 1000 - 24 = 976, and a view of 600 from there ends at 1576, 476 past the content.
  expect(anchorTarget({ turnTop: 1000, baseHeight: 1100, clientHeight: 600 })).toEqual({
    target: 976,
    reserve: 476,
  })
  expect(anchorTarget({ turnTop: 10, baseHeight: 2000, clientHeight: 600 })).toEqual({
    target: 0,
    reserve: 0,
  })
})

test('the focus can leave a first turn that never had to move to the top', () => {
  const box = document.createElement('div')
  box.innerHTML = '<p data-turn-id="a"></p>'
  const stick = new ScrollStick()
  stick.scrollRef.current = box
  // The target is 0, where the box already is, so the anchor counts as arrived at once. Otherwise
  // `onScrollEnd` would put the view back to 0.
  stick.anchorLastTurn('auto')
  box.scrollTop = 400
  stick.onScroll()
  stick.onScrollEnd()
  expect(box.scrollTop).toBe(400)
})

test('the map finds the turn that is read, and its own room', () => {
  // The reading line lies 600 / 3 = 200 below the top of the view: at 100 it is 300, and a turn
  // that begins exactly there counts.
  expect([0, 100, 900].map((top) => activeTurnIndex([0, 300, 700], top, 600))).toEqual([0, 1, 2])
  expect(activeTurnIndex([500], 0, 600)).toBe(0)
  expect([53, 54, 200].map(minimapGeometry)).toEqual([
    null,
    { inset: 6, peak: 24 },
    { inset: 14, peak: 24 },
  ])
  // 500 / 60 rounds up to a step of 9, which leaves 56.
  expect(thinOut(Array.from({ length: 500 })).length).toBeLessThanOrEqual(60)
})
