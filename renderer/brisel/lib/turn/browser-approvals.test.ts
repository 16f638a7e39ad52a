import { describe, expect, test, vi } from 'vitest'
import {
  askUserAnswerSummary,
  askUserStepView,
  approvalFailureText,
  isAutoApprovable,
  parseApprovalId,
  parseApprovalPrompt,
  parseHandOverPrompt,
  resolvePendingAsks,
} from './browser-approvals'
import { applyTurnEvent, createTurnActivity } from './turn-activity'
import type { AskUserRequest, AskUserStep } from './types'

const question = (more: object): AskUserStep => {
  // The given fields come last, so a test can replace the default approval id with another
  // question id.
  const event = { type: 'response.ask_user', question_id: 'browser:approve:s1:p1', ...more }
  const [step] = applyTurnEvent(createTurnActivity(), event).steps
  if (step?.badge !== 'AskUser') throw new Error('This was no question')
  return step
}
const approve = { value: 'approve', detail: 'Take this step once' }
const approvalOf = (step: string, url = 'https://www.mill.example/cart') =>
  `**Approve this browser step?**\nIt may buy.\n\`\`\`\n${url}\n${step}\n\`\`\``

describe('an approval', () => {
  // Typed text is returned when it is a complete JSON string followed by "into". The second row
  // also loses the zero-width spaces that split its markers. In the last two rows the text is left
  // out of the action as well, so what was to be typed does not show there.
  test.each([
    ['click "Place order"', 'Click "Place order"', null],
    ['type "a\\n<\u200B!-- ~\u200B~" into the search', 'Type into the search', 'a\n<!-- ~~'],
    ['type [4] "secret"', 'Type into [4]', null],
    ['type slowly "x"', 'Type', null],
  ])('reads %j', (step, action, typed) => {
    expect(parseApprovalPrompt(approvalOf(step))).toEqual({
      url: 'https://www.mill.example/cart',
      site: 'mill.example',
      action,
      typed,
    })
  })

  test('is not read from anything else', () => {
    const good = approvalOf('click')
    const fake = '```\nhttps://good.example\nclick\n```'
    // The last prompt has a malformed first block and a well-formed one after it. Reading must
    // stop at the first fence, or the later block would pass for the step.
    for (const prompt of [
      approvalOf('click', 'file:///etc'),
      good.replace('**A', 'A'),
      good.replace('click', 'click\nmore'),
      good.replace('click', `click\nmore\n\`\`\`\n${fake}`),
    ]) {
      expect(parseApprovalPrompt(prompt)).toBeNull()
    }
    // Each id may have 64 characters at most, and nothing may follow the second one.
    expect(parseApprovalId(`browser:approve:s1:${'p'.repeat(65)}`)).toBeNull()
    expect(parseApprovalId('browser:approve:s1:p1:x')).toBeNull()
  })

  // Approvals were switched off at 10, so a step held at 11 qualifies, while one held at 10 or
  // without a time does not. Clicks by position need no time at all. The last row has neither an
  // approval id nor the detail that marks a step.
  test.each([
    [{ options: [{ value: 'approve', detail: 'Allow clicks by position on this page' }] }, true],
    [{ options: [approve], at_ms: 11 }, true],
    [{ options: [approve], at_ms: 10 }, false],
    [{ options: [approve] }, false],
    [{ options: [{ value: 'approve' }], question_id: 'q', at_ms: 11 }, false],
  ])('is given by the app itself: %j %s', (more, expected) => {
    const settings = { askToApprove: false, approvalsOffAtMs: 10 }
    expect(isAutoApprovable(question(more).data, settings)).toBe(expected)
  })

  test('is given once, and only if the server still says so', async () => {
    const submit = vi.fn(async (taskId: string) => ({
      status: taskId === 'tmp-1' ? 'not_found' : 'ok',
    }))
    const settings = { askToApprove: false, approvalsOffAtMs: 10 }
    const run = async (asks: boolean, isWeb = false, pending = 'p1') => {
      // All runs share one mock, so earlier calls must be cleared before counting.
      submit.mockClear()
      const calls = {
        isWeb,
        submit,
        approve: async () => ({ approved: true, pending_id: pending }),
        readSettings: async () => ({ asks, offAtMs: 10 }),
      }
      const seen = new Set<string>()
      const steps = [question({ options: [approve], at_ms: 11 })]
      await resolvePendingAsks(['tmp-1', 'c1'], steps, seen, settings, calls)
      // The second pass shares the seen set and must submit nothing more; otherwise the task ids
      // would appear twice.
      await resolvePendingAsks(['tmp-1', 'c1'], steps, seen, settings, calls)
      return submit.mock.calls.map(([taskId]) => taskId)
    }
    // The first id answers 'not_found', so the next one is tried. The local settings stay the same
    // in all four runs: in the second, the server's own setting alone holds the approval back. On
    // the web, the browser must first confirm the same pending id, so 'another' ends the attempt
    // before any submit.
    expect(await run(false)).toEqual(['tmp-1', 'c1'])
    expect(await run(true)).toEqual([])
    expect(await run(false, true)).toEqual(['tmp-1', 'c1'])
    expect(await run(false, true, 'another')).toEqual([])
  })

  // A server message is shown as the reason unless it merely names a route. An error without a
  // status, such as 'offline', gets the general text.
  test.each([
    [{ code: 'approval_lapsed' }, 'no longer waiting'],
    [{ status: 409 }, "isn't available here"],
    [Object.assign(new Error('The page is gone.'), { status: 500 }), 'browser: The page is gone.'],
    [Object.assign(new Error('API /browse/approve failed'), { status: 500 }), 'Try again'],
    [new Error('offline'), 'Try again'],
  ])('that fails says why: %j', (error, text) => {
    expect(approvalFailureText(error)).toContain(text)
  })
})

describe('an answered question', () => {
  const answered = (step: AskUserStep, values: readonly string[]): AskUserStep => {
    const data: AskUserRequest = { ...step.data, answer: { status: 'answered', values, text: '' } }
    return { ...step, data }
  }

  test('sums up an approval', () => {
    const step = question({ options: [approve], prompt: approvalOf('click') })
    expect(askUserAnswerSummary(step)).toBeNull()
    expect(askUserAnswerSummary(answered(step, ['approve']))).toMatchObject({
      label: 'Browser action approved',
      data: { approved: true, sessionId: 's1', pills: { site: 'mill.example', action: 'Click' } },
    })
    expect(askUserAnswerSummary(answered(step, ['cancel']))?.data.approved).toBe(false)
  })

  test('sums up a time in which the person had the browser', () => {
    const prompt =
      "Your turn on www.mill.example: sign in\n\nUse the browser beside the chat, and click Done in the browser when you're finished."
    expect(parseHandOverPrompt(prompt)).toEqual({
      site: 'mill.example',
      reason: 'sign in',
      watching: false,
    })
    // A further paragraph means that the prompt is not in the fixed form, so it is rejected as a
    // whole.
    expect(parseHandOverPrompt(`${prompt}\n\nMore`)).toBeNull()
    expect(
      parseHandOverPrompt(prompt.replace('www.mill.example', 'a page with no web address'))?.site,
    ).toBe('')
    const step = question({ question_id: 'browser:hand', prompt })
    expect(askUserStepView(answered(step, ['stop']))?.label).toBe('Hand-over stopped')
    // No answer reads as 'ended', unless the caller says that the person may still have the
    // browser.
    expect(askUserStepView(step)?.data.outcome).toBe('ended')
    expect(askUserStepView(step, { stillTheirs: true })).toBeNull()
    // The default id belongs to an approval, which rules out a hand-over even when the prompt
    // reads like one.
    expect(askUserStepView(question({ prompt }))).toBeNull()
  })
})
