/*
 * Checks two rules of the transcript: clock texts follow the current time zone, and text put back
 * into the answer is not shown twice.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { formatTurnTime, stepsBeside } from './message-rules'
import { applyTurnEvent, answerOf, createTurnActivity } from './turn-activity'

afterEach(() => void vi.unstubAllEnvs())

test('the time of a message travels with the person', () => {
  const sentAt = '2027-01-01T23:28:00Z'
  // Both zones run in one test because formatters are cached: 23:28 UTC is 18:28 in New York but
  // 8:28 the next day in Tokyo, so a formatter reused across offsets would fail here.
  vi.stubEnv('TZ', 'America/New_York')
  expect(formatTurnTime(sentAt)).toMatch(/^Jan 1, 6:28.PM$/)
  vi.stubEnv('TZ', 'Asia/Tokyo')
  expect(formatTurnTime(sentAt)).toMatch(/^Jan 2, 8:28.AM$/)
})

test('an answer that was put back after a tool does not stand among the steps as well', () => {
  const start = { type: 'response.in_progress', thought_role: 'thought.tool_call.start' }
  const turn = [
    { type: 'response.output_text.delta', delta: 'Let me look.' },
    { ...start, tool_use_id: 'one', content: 'Look' },
    { type: 'response.output_text.delta', delta: '- Rye' },
    { ...start, tool_use_id: 'two', content: 'Remember' },
    { type: 'response.output_text.delta', delta: 'More?' },
    { type: 'response.answer_restore', text: '- Rye\n\n' },
  ].reduce((before, event) => applyTurnEvent(before, event), createTurnActivity())
  // The second tool turned `- Rye` into a note; the restored answer contains that label, so the
  // note drops out.
  const shown = stepsBeside(turn.steps, answerOf(turn)).map(({ label }) => label)
  expect([...shown, answerOf(turn)]).toEqual(['Let me look.', 'Look', 'Remember', '- Rye\n\nMore?'])
})
