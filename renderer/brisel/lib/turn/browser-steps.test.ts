/*
 * Checks how the browser steps of a turn fold into one group, and which session id is found last.
 */
import { expect, test } from 'vitest'
import { collapseBrowserSteps, latestBrowserSessionId } from './browser-steps'
import type { TurnStep } from './types'

test('all that happened in the browser is shown as one step', () => {
  const step = (id: string, badge: string, completedAt: number | null) =>
    ({
      id,
      badge,
      label: id,
      completedAt,
      startedAt: 1,
      status: completedAt ? 'completed' : 'in_progress',
      data: badge === 'Browser' ? { sessionId: 's1' } : null,
    }) as TurnStep
  const steps = [
    step('open', 'Browser', 2),
    step('note', 'Note', 3),
    step('read', 'BrowserAction', 9),
    step('tool', 'Tool', 4),
    step('again', 'Browser', 5),
  ]
  // 'again' is the last browser step, so 'tool' stays before the group and 'note' moves behind it.
  // The label comes from the last BrowserAction, and the end is the largest time, 9, not the last
  // one, 5.
  const collapsed = collapseBrowserSteps(steps, { follows: ({ badge }) => badge === 'Note' })
  expect(collapsed.map(({ id }) => id)).toEqual(['tool', 'browser-group-open', 'note'])
  expect(collapsed[1]).toMatchObject({ label: 'read', completedAt: 9, data: { sessionId: 's1' } })
  expect(collapseBrowserSteps(steps.slice(1, 4))).toEqual(steps.slice(1, 4))
  expect(latestBrowserSessionId([{ steps }, {}])).toBe('s1')
  expect(latestBrowserSessionId([{}], { steps: steps.slice(1, 4) })).toBeNull()
})
