/*
 * Folds stream events into a turn's activity and checks which rows remain once that turn finishes.
 */
import { expect, test } from 'vitest'
import { applyTurnEvent, createTurnActivity } from '../../lib/turn/turn-activity'
import type { TurnStreamEvent } from '../../lib/turn/types'
import { withFinishedTurn, withLiveRow } from './live-row'

const turnOf = (events: readonly TurnStreamEvent[]) =>
  events.reduce((turn, event) => applyTurnEvent(turn, event), createTurnActivity())

const START = { type: 'response.created', response: { id: 'r' } }
/**
 * No later event ends this tool, so its step is still open when the turn finishes.
 */
const TOOL = {
  type: 'response.in_progress',
  thought_role: 'thought.tool_call.start',
  content: 'write_file',
  tool_use_id: 't',
}

test('what a turn did stays, though it ends without a word', () => {
  const turn = turnOf([START, TOOL])
  // The live row goes in first, so the two expected roles also prove that no '_streaming' row
  // remains.
  const messages = withFinishedTurn(withLiveRow([{ role: 'user', content: 'Save it' }], turn), turn)
  expect(messages.map(({ role }) => role)).toEqual(['user', 'assistant'])
  // Nothing of it can still run.
  expect(messages[1]?.steps).toMatchObject([{ badge: 'Tool', status: 'completed' }])
  // Without text or steps the turn leaves no row.
  expect(withFinishedTurn([], turnOf([START]))).toEqual([])
})
