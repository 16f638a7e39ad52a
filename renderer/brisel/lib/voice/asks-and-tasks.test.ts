/*
 * Checks the path from a raw step to what is said of it on a call, and the search that finds a
 * task from spoken words. Steps are built with defaults and run through `pendingAsks`, so the
 * prompts and option matching are tested on real results of it.
 */
import { expect, test } from 'vitest'
import type { AskUserRequest, TurnStep } from '../turn/types'
import { askDataPrompt, matchSpokenOption, pendingAsks, spokenAskPrompt } from './pending-asks'
import { searchTasksForCall } from './task-search'

/**
 * The defaults describe an unanswered question, which `pendingAsks` lets through. `data` is spread
 * last, so a test names just the fields it cares about.
 */
const stepOf = (data: Partial<AskUserRequest>): TurnStep => ({
  id: 'ask',
  label: '',
  icon: null,
  status: 'in_progress',
  startedAt: null,
  completedAt: null,
  output: null,
  result: null,
  badge: 'AskUser',
  data: {
    question_id: 'q1',
    prompt: '',
    options: [],
    select: 'one',
    allow_custom: true,
    timeout_s: null,
    held_at_ms: null,
    answer: null,
    ...data,
  },
})
const only = (data: Partial<AskUserRequest>) => {
  const [ask] = pendingAsks([stepOf(data)])
  if (!ask) throw new Error('Nothing is asked')
  return ask
}

test('what a task waits for can be told, and answered in the words of its options', () => {
  // The double space in the prompt must collapse, and `wheat`, which has no label, must be spoken
  // by its value.
  const question = only({
    prompt: 'Which  flour?',
    options: [{ value: 'rye', label: 'Rye flour', detail: 'From the mill' }, { value: 'wheat' }],
  })
  expect(spokenAskPrompt(question, 'Vekko', 'Orders')).toBe(
    'Vekko asks the user in "Orders": "Which flour?". Options:\n- "Rye flour": From the mill\n- "wheat"',
  )
  expect(matchSpokenOption(question, ' “rye FLOUR.” ')?.value).toBe('rye')
  // The start of a label is not enough: an answer has to match a whole label or value.
  expect(matchSpokenOption(question, 'rye fl')).toBeUndefined()
  expect(askDataPrompt([{ id: 't1', title: '', asks: [question] }])[0]).toBe(
    'Vekko is waiting on the user in task t1 ("Untitled"), as data:',
  )
})

test('a step to approve is known by its answers, and a time in the browser by its words', () => {
  const options = [{ value: 'approve' }, { value: 'cancel' }]
  const approval = only({ prompt: '\n**Send the order?**\nTo the mill', options })
  expect(approval).toMatchObject({ kind: 'approval', text: 'Send the order?' })
  const [, cancel] = options
  const answers = cancel ? [cancel] : []
  // Cancel alone leaves it a question. The `write:` id is what makes the same options an approval.
  expect(only({ options: answers }).kind).toBe('question')
  expect(only({ options: answers, question_id: 'write:1' }).kind).toBe('approval')
  const handOver = only({
    question_id: 'browser:s1',
    prompt:
      "Your turn on www.mill.example: Sign in\n\nUse the browser beside the chat, and click Done in the browser when you're finished.",
  })
  expect(handOver).toMatchObject({ kind: 'handOver', site: 'mill.example', watching: false })
  const answer = { status: 'answered', values: [], text: '' }
  expect(pendingAsks([stepOf({ answer })])).toEqual([])
})

test('a task is found by most of what is said of it', () => {
  const taskOf = (id: string, title: string) => ({ id, title, project: 'general', running: false })
  const tasks = [taskOf('1', 'Budget'), taskOf('2', 'Q3 budget report'), taskOf('3', 'Slides')]
  // The default hit is a project, which the search skips, so these queries rest on the task list
  // alone.
  const idsFor = (query: string, hits = [{ type: 'project', id: '9' }]) =>
    searchTasksForCall(query, tasks, hits).map(({ id }) => id)
  // Three telling words remain: budget, report and q3. Two must match, so `Budget` with its one
  // match drops out.
  expect(idsFor('the budget report for q3')).toEqual(['2'])
  expect(idsFor('that task about')).toEqual([])
  // The server's hit leads although it is not in the list. The other two match equally well and
  // keep their listed order.
  expect(idsFor('budget', [{ type: 'task', id: '7' }])).toEqual(['7', '1', '2'])
})
