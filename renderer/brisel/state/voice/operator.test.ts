/*
 * Runs the operator loop against a scripted model, and the call-back scheduler against a window
 * whose visibility is a plain variable. In the loop tests the fake operate gives out tool calls,
 * the loop runs them on a small record of tools, and the results come back in the messages of the
 * next round. The scheduler test gathers news while the window is away, then calls the listener
 * that the scheduler has registered.
 */
import { expect, test, vi } from 'vitest'
import type { JsonRecord } from '../../../../shared/json'
import type { VoiceAction } from '../../api/voice'
import { createCallBackScheduler } from './call-backs'
import { runOperatorLoop } from './operator'

const SIGHT = { snapshot: () => 'On screen: Home.', widgets: () => [] }
const callOf = (name: string, given: unknown = {}): VoiceAction => ({
  id: name,
  name,
  arguments: given,
})

test('the operator acts until it has an answer, and hears what fails', async () => {
  // Each plain object inherits constructor, so only the own-property check in runTool keeps it
  // from being called as a tool.
  const rounds = [
    { content: '', tool_calls: [callOf('open_task', { task_id: '1' }), callOf('constructor')] },
    { content: '', tool_calls: [callOf('move_task')] },
    { content: ' Opened. ', tool_calls: [] },
  ]
  // The loop spreads history and messages into a new array for each round, so an entry does not
  // change later, and the third holds the results of both rounds before it.
  const asked: (readonly JsonRecord[])[] = []
  const operate = vi.fn(async (messages: readonly JsonRecord[]) => {
    asked.push(messages)
    return rounds[asked.length - 1] ?? { content: '', tool_calls: [] }
  })
  const tools = {
    open_task: ({ task_id: id }: JsonRecord) => `Opened ${String(id)}.`,
    move_task: () => Promise.reject(new Error('There is no such project.')),
  }
  const history: JsonRecord[] = []
  expect(await runOperatorLoop('Open the orders', history, SIGHT, tools, operate)).toBe('Opened.')
  const results = asked[2]?.filter(({ role }) => role === 'tool').map(({ content }) => content)
  expect(results).toEqual([
    'Opened 1.',
    'There is no action called constructor.',
    'That failed: There is no such project.',
  ])
  expect(history.at(-1)).toEqual({ role: 'assistant', content: 'Opened.' })
})

test('an operator that never ends is stopped', async () => {
  const operate = vi.fn(async () => ({ content: '', tool_calls: [callOf('wait')] }))
  const answer = await runOperatorLoop('Go', [], SIGHT, { wait: () => '' }, operate)
  // The model asks for a tool in each round, so only MOST_ROUNDS ends the loop, with a sentence to
  // say instead of an error.
  expect(operate).toHaveBeenCalledTimes(6)
  expect(answer).toContain('more steps than I can take')
})

test('what comes while the window is away is told in one call, if it still holds', () => {
  let isVisible = false
  let look = () => {}
  const shown = {
    isVisible: () => isVisible,
    onChange: (listener: () => void) => {
      look = listener
      return () => {}
    },
  }
  const callBack = vi.fn()
  const caller = { announce: () => false, canCallBack: () => true, callBack }
  const scheduler = createCallBackScheduler(caller, shown)
  expect(scheduler.join({ text: 'Nobody waits yet.', asks: false })).toBe(false)
  scheduler.callBack({ text: 'The report is done.', asks: false })
  // Its isDue answers false, so the question is left out, and the one call that goes out does not
  // ask.
  scheduler.join({ text: 'Which flour?', asks: true, isDue: () => false })
  scheduler.join({ text: 'The order has left.', asks: false })
  expect(callBack).not.toHaveBeenCalled()
  isVisible = true
  look()
  expect(callBack).toHaveBeenCalledExactlyOnceWith({
    text: 'The report is done.\nThe order has left.',
    asks: false,
    failures: 0,
  })
})
