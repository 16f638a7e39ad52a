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
  visibleControlCharacters,
} from './browser-approvals'
import {
  browserReconnectDecision,
  browserThemeMessage,
  browserViewUrl,
  collapseBrowserSteps,
  latestBrowserSessionId,
  normalizeBrowserUrl,
  offTaskBrowserId,
  taskBrowserSessionId,
} from './browser-steps'
import { applyTurnEvent, createTurnActivity } from './turn-activity'
import type { AskUserRequest, AskUserStep, TurnStep } from './types'

describe('the browser of a task', () => {
  test.each([
    ['mill.example/a?b', 'https://mill.example/a?b'],
    ['localhost:3000', 'http://localhost:3000/'],
    ['127.0.0.1', 'http://127.0.0.1/'],
    ['localhost.example', 'https://localhost.example/'],
    ['mill:8080/x', 'https://mill:8080/x'],
    ['http://mill', 'http://mill/'],
    ['ftp://mill.example', null],
    ['mailto:a@mill.example', null],
    ['javascript:alert(1.5)', null],
    ['rye flour', null],
    ['flour', null],
  ])('opens %s at %s', (typed, url) => {
    expect(normalizeBrowserUrl(typed)).toBe(url)
    expect(normalizeBrowserUrl(typed.padEnd(4097, 'x'))).toBeNull()
  })

  test('is shown only at an address of its own', () => {
    const origin = 'http://127.0.0.1:5000'
    const view = (path: string, expires = 1) =>
      browserViewUrl({ view_url: path, ticket_expires_at: expires }, 's1', origin)
    const good = `${origin}/browser/sessions/s1/view?ticket=x`
    expect(view(good)).toBe(good)
    expect(view(good, 0)).toBeNull()
    for (const url of [
      good.replace('s1', 's2'),
      good.replace('127.0.0.1', 'mill.example'),
      good.replace('//', '//user:pass@'),
      good.replace('/view', '/view/more'),
    ]) {
      expect(view(url)).toBeNull()
    }
  })

  test('has an id that the agent derives too, and one outside of tasks that stays', async () => {
    expect(await taskBrowserSessionId('conv-1')).toBe('t-de03d029cdc2035c83d7e1ae')
    const storage = new Map([['brisel.offTaskBrowserId', 'seven77']])
    const place = {
      getItem: (key: string) => storage.get(key) ?? null,
      setItem: (key: string, value: string) => void storage.set(key, value),
    }
    const makeId = vi.fn(() => 'browser-1')
    expect(offTaskBrowserId(makeId, null, place)).toBe('browser-1')
    expect(offTaskBrowserId(makeId, null, place)).toBe('browser-1')
    expect(makeId).toHaveBeenCalledTimes(1)
    expect(offTaskBrowserId(() => 'x', 'a b', place)).toBe('x')
    expect(storage.get('brisel.offTaskBrowserId:a%20b')).toBe('x')
  })

  test.each([
    [{ closeCode: 4503 }, { remint: false, quickCloses: 1, stop: 'no-browser-slot' }],
    [{ closeCode: 4429 }, { remint: false, quickCloses: 1, stop: 'task-cap' }],
    [
      { now: 10_000, ready: true },
      { remint: true, quickCloses: 0 },
    ],
    [
      { now: 10_000, closeCode: 4401 },
      { remint: true, quickCloses: 1 },
    ],
    [{ quickCloses: 0 }, { remint: true, quickCloses: 1 }],
    [{}, { remint: false, quickCloses: 2, stop: 'keeps-closing' }],
  ])('connects again or gives up: %j', (change, decision) => {
    const closed = { mintedAt: 0, now: 500, quickCloses: 1, ready: false, closeCode: 1006 }
    expect(browserReconnectDecision({ ...closed, ...change })).toEqual(decision)
  })

  test('tells its view the colours that there are', () => {
    const style = { getPropertyValue: (name: string) => (name === '--bg' ? ' #000 ' : '') }
    expect(browserThemeMessage(style, 'dark')).toEqual({
      type: 'browser-theme',
      scheme: 'dark',
      vars: { bg: '#000' },
    })
  })

  test('shows all that happened in it as one step', () => {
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
    const collapsed = collapseBrowserSteps(steps, { follows: ({ badge }) => badge === 'Note' })
    expect(collapsed.map(({ id }) => id)).toEqual(['tool', 'browser-group-open', 'note'])
    expect(collapsed[1]).toMatchObject({ label: 'read', completedAt: 9, data: { sessionId: 's1' } })
    expect(collapseBrowserSteps(steps.slice(1, 4))).toEqual(steps.slice(1, 4))
    expect(latestBrowserSessionId([{ steps }, {}])).toBe('s1')
    expect(latestBrowserSessionId([{}], { steps: steps.slice(1, 4) })).toBeNull()
  })
})

const question = (more: object): AskUserStep => {
  const event = { type: 'response.ask_user', question_id: 'browser:approve:s1:p1', ...more }
  const [step] = applyTurnEvent(createTurnActivity(), event).steps
  if (step?.badge !== 'AskUser') throw new Error('This was no question')
  return step
}
const approve = { value: 'approve', detail: 'Take this step once' }
const approvalOf = (step: string, url = 'https://www.mill.example/cart') =>
  `**Approve this browser step?**\nIt may buy.\n\`\`\`\n${url}\n${step}\n\`\`\``

describe('an approval', () => {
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
    for (const prompt of [
      approvalOf('click', 'file:///etc'),
      good.replace('**A', 'A'),
      good.replace('click', 'click\nmore'),
      good.replace('click', `click\nmore\n\`\`\`\n${fake}`),
    ]) {
      expect(parseApprovalPrompt(prompt)).toBeNull()
    }
    expect(parseApprovalId(`browser:approve:s1:${'p'.repeat(65)}`)).toBeNull()
    expect(parseApprovalId('browser:approve:s1:p1:x')).toBeNull()
  })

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
      await resolvePendingAsks(['tmp-1', 'c1'], steps, seen, settings, calls)
      return submit.mock.calls.map(([taskId]) => taskId)
    }
    expect(await run(false)).toEqual(['tmp-1', 'c1'])
    expect(await run(true)).toEqual([])
    expect(await run(false, true)).toEqual(['tmp-1', 'c1'])
    expect(await run(false, true, 'another')).toEqual([])
  })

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
    expect(parseHandOverPrompt(`${prompt}\n\nMore`)).toBeNull()
    expect(
      parseHandOverPrompt(prompt.replace('www.mill.example', 'a page with no web address'))?.site,
    ).toBe('')
    const step = question({ question_id: 'browser:hand', prompt })
    expect(askUserStepView(answered(step, ['stop']))?.label).toBe('Hand-over stopped')
    expect(askUserStepView(step)?.data.outcome).toBe('ended')
    expect(askUserStepView(step, { stillTheirs: true })).toBeNull()
    expect(askUserStepView(question({ prompt }))).toBeNull()
  })
})

test('what cannot be seen is shown', () => {
  expect(visibleControlCharacters('a\tb\r\nc\u200B\u{E0041}\u0007é😀')).toBe(
    'a⇥\tb⏎\nc⟦U+200B⟧⟦U+E0041⟧⟦U+0007⟧é😀',
  )
})
