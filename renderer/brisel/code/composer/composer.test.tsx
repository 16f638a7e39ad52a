/*
 * Runs the task composer against a mocked API client, and calls the sending and state functions
 * beneath it directly. Rendered tests go through `open`, which draws one task and returns the send
 * spies with a way to change props. Refusals are timed by hand: a promise is kept open and
 * rejected at the moment the test needs. Drafts outlive a component, under `code:` and the task's
 * id, so they are cleared before each test. The last two tests draw nothing and check inputs
 * against expected results.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  clearComposerDrafts,
  getComposerDraft,
  setComposerDraft,
} from '../../../lib/drafts/composer-drafts'
import { readSession } from '../../api/coding/records/session'
import { CodeTaskComposer } from './CodeTaskComposer'
import type { CodeTaskComposerProps } from './composer-props'
import { composerState, deliveryNow, mentionQueryOf, slashQueryOf } from './composer-state'
import { recoverTaskPrompt, sendTaskPrompt } from './task-draft'

// Vitest lifts this call above the imports, so the composer gets the mocked client although the
// import stands earlier.
vi.mock('../../api/coding/client', () => ({
  codingApi: {
    skillLibrary: async () => ({
      sources: [],
      items: [
        {
          id: '1',
          kind: 'skill',
          name: 'Review',
          description: '',
          source_name: 'Team',
          path: 'review/SKILL.md',
          enabled: true,
          supersedes: [],
        },
      ],
    }),
    // The mock ignores its arguments and gives both files back, so any narrowing by what follows
    // the `@` has to happen on the page.
    workspaceFiles: async () =>
      ['a.ts', 'b.ts'].map((name) => ({ name, path: `src/${name}`, kind: 'mention' })),
  },
}))

beforeEach(clearComposerDrafts)
afterEach(cleanup)

/**
 * Built by `readSession`, so the tests get the shape that the parser yields. `fields` is spread
 * last and may replace the id or the status.
 */
const task = (fields: object = {}) =>
  readSession({ id: 'one', status: 'completed', engine_id: 'codex', ...fields })

const field = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: /^Message/ })

function open(props: Partial<CodeTaskComposerProps> = {}) {
  const onSend = vi.fn<CodeTaskComposerProps['onSend']>(async () => undefined)
  const onModeSend = vi.fn<CodeTaskComposerProps['onModeSend']>(async () => undefined)
  // Later spreads win: `more` over `props`, and `props` over the spies. Each change starts again
  // from the props given to `open`, so changes do not add up: a `busy: true` set by one change is
  // gone in the next unless it is repeated.
  const shown = (more: Partial<CodeTaskComposerProps> = {}) => (
    <CodeTaskComposer
      session={task()}
      busy={false}
      planning={{ isSupported: true, isLoading: false }}
      commands={[]}
      history={['newer', 'older']}
      onStop={vi.fn<() => void>()}
      onClientCommand={vi.fn<() => void>()}
      onPermissionChange={vi.fn<() => void>()}
      {...{ onSend, onModeSend, ...props, ...more }}
    />
  )
  const { rerender } = render(shown())
  return {
    onSend,
    onModeSend,
    // A rerender keeps the composer mounted, so its own state lives through the change of props,
    // as it would in the page.
    change: (more: Partial<CodeTaskComposerProps>) => rerender(shown(more)),
  }
}

test('a prompt that is refused is back in the draft of its task, whatever shows by then', async () => {
  const { onSend, change } = open()
  // The promise's constructor runs at once, so `refuse` is the real reject function before
  // anything is typed.
  let refuse: (reason: Error) => void = () => undefined
  onSend.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)))
  await userEvent.type(field(), 'Mend the till{Enter}')
  expect(field().value).toBe('')
  await userEvent.type(field(), 'and the door')
  // The other task is on screen when the refusal comes. The text must return to the draft of `one`
  // and leave the field of `two` empty.
  change({ session: task({ id: 'two' }) })
  expect(field().value).toBe('')
  await act(async () => refuse(new Error('The server is away.')))
  expect(field().value).toBe('')
  // The refused prompt goes in front of what was written since, with a line break between them.
  expect(getComposerDraft('code:one')).toBe('Mend the till\nand the door')
})

test('each Enter waits while something is being done, and what is written after it stays', async () => {
  const { onSend, change } = open({ busy: true })
  // The first two Enters put 'First' and 'second' in line. The third meets an empty field and adds
  // nothing, and 'third' is never entered, so it stays in the field.
  await userEvent.type(field(), 'First{Enter}second{Enter}{Enter}third')
  expect(onSend).not.toHaveBeenCalled()
  // Each end of a busy spell lets one prompt go. 'second' needs another turn from busy to idle,
  // even though 'First' has already been answered.
  await act(async () => change({ busy: false }))
  expect(onSend.mock.calls).toEqual([['First', 'turn', []]])
  change({ busy: true })
  await act(async () => change({ busy: false }))
  expect(onSend.mock.calls[1]).toEqual(['second', 'turn', []])
  expect(field().value).toBe('third')
  change({ busy: true })
  await userEvent.type(field(), '{Enter}')
  // Emptying the field and writing something else takes back the Enter that was waiting on
  // 'third', so the count of sends stays at two.
  await userEvent.clear(field())
  await userEvent.type(field(), 'No, wait')
  await act(async () => change({ busy: false }))
  expect(onSend).toHaveBeenCalledTimes(2)
})

test('what waits behind a prompt that is refused stays with it', async () => {
  setComposerDraft('code:one', 'Mend the till')
  let refuse: (reason: Error) => void = () => undefined
  const first = new Promise((_, reject) => (refuse = reject))
  const sent = [sendTaskPrompt('one', { text: 'Mend the till', references: [] }, () => first)]
  // The first prompt is still open here, so the second one lines up behind it instead of being
  // sent.
  setComposerDraft('code:one', 'and the door')
  const sendNext = vi.fn<() => Promise<void>>(async () => undefined)
  sent.push(sendTaskPrompt('one', { text: 'and the door', references: [] }, sendNext))
  refuse(new Error('The server is away.'))
  // A refusal resolves to false and does not reject. The second prompt gives false too, without
  // its send function having been called.
  expect(await Promise.all(sent)).toEqual([false, false])
  expect(sendNext).not.toHaveBeenCalled()
  expect(getComposerDraft('code:one')).toBe('Mend the till\nand the door')
})

test('a prompt that was on its way when the App ended comes back, unless it arrived', async () => {
  const prompt = (text: string) => ({ text, references: [] })
  // This promise never settles, like an answer that had not come when the page ended. Awaiting it
  // would hang the test.
  const leave = (id: string) =>
    void sendTaskPrompt(id, prompt('Go on'), () => new Promise(() => {}))
  leave('lost')
  leave('there')
  // With the module cache dropped, the imports below load new copies with fresh module state. What
  // they can still recover must have been kept outside the modules. The drafts are imported anew
  // as well, because the import at the top still reads the old copy.
  vi.resetModules()
  const nextPage = await import('./task-draft')
  const drafts = await import('../../../lib/drafts/composer-drafts')
  nextPage.recoverTaskPrompt('lost', ['Begin'])
  // The second argument lists the prompts the task already has. 'Go on' is among them here, so it
  // arrived and the draft stays empty; for 'lost' it is missing and comes back.
  nextPage.recoverTaskPrompt('there', ['Begin', 'Go on'])
  expect(['lost', 'there'].map((id) => drafts.getComposerDraft(`code:${id}`))).toEqual([
    'Go on',
    '',
  ])
  // The page that sent it still waits for its answer.
  recoverTaskPrompt('lost', ['Begin'])
  expect(getComposerDraft('code:lost')).toBe('')
})

test('earlier commands are passed on the way back to what was being written', async () => {
  open({ history: ['/review', 'older'] })
  await userEvent.type(field(), 'half')
  // The first ArrowUp shows '/review', which would open the skill menu if it were typed. The
  // second must still move through the history and not through a menu.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}')
  expect(field().value).toBe('older')
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  expect(field().value).toBe('half')
})

test('the keys belong to files, then to skills, then to earlier prompts, then to the message', async () => {
  const { onSend, onModeSend } = open()
  await userEvent.type(field(), 'half')
  // There are two earlier prompts, so the third ArrowUp stays on 'older' and is not counted: two
  // ArrowDowns are enough to get back to 'half'.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}')
  expect(field().value).toBe('older')
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  expect(field().value).toBe('half')

  await userEvent.type(field(), ' @')
  await screen.findByRole('option', { name: 'src/b.ts' })
  // ArrowDown goes from a.ts to b.ts. The text gets the bare name and a space, while the path
  // travels as a reference.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(field().value).toBe('half @b.ts ')
  await userEvent.type(field(), '@')
  await screen.findByRole('option', { name: 'src/a.ts' })
  // What is typed on counts at once, before anybody has looked for it.
  await userEvent.keyboard('b{Enter}')
  expect(field().value).toBe('half @b.ts @b.ts ')
  // No file matches, so Enter adds no line break, and the check on `onSend` further down shows
  // that it sends nothing either.
  await userEvent.type(field(), '@none{Enter}')
  expect(field().value).toBe('half @b.ts @b.ts @none')

  await userEvent.clear(field())
  await userEvent.type(field(), '/rev')
  await screen.findByRole('option', { name: /Review/ })
  await userEvent.keyboard('{Enter}')
  expect(field().value).toBe('$review ')
  expect(onSend).not.toHaveBeenCalled()

  await userEvent.clear(field())
  // Taking the plan command empties the field and sets the mode of the next message, which then
  // goes to `onModeSend` instead of `onSend`.
  await userEvent.type(field(), '/pla{Enter}')
  expect(field().value).toBe('')
  await userEvent.type(field(), 'Think first{Enter}')
  // b.ts was picked twice and the field cleared since, yet the file goes along exactly once.
  const file = expect.objectContaining({ path: 'src/b.ts' })
  expect(onModeSend.mock.calls).toEqual([['Think first', 'plan', [file]]])
})

const PLANS = { isSupported: true, isLoading: false }
const LOADS = { isSupported: false, isLoading: true }
const approval = { id: 'a', kind: 'command' }

test.each([
  ['a task that is done', {}, PLANS, undefined, 'turn', false],
  ['one at work', { status: 'running' }, PLANS, undefined, 'steer', false],
  [
    'one that waits for leave',
    { status: 'awaiting_approval', pending_approval: approval },
    PLANS,
    undefined,
    'queue',
    false,
  ],
  ['an agent nobody knows yet', {}, LOADS, undefined, 'turn', true],
  ['one that cannot plan', {}, { ...LOADS, isLoading: false }, 'plan', 'turn', true],
  ['one that never began', { run_status: 'failed' }, PLANS, undefined, 'turn', true],
  [
    'one that failed later',
    { run_status: 'failed', workspace_path: '/w' },
    PLANS,
    undefined,
    'turn',
    false,
  ],
] as const)('where a message goes: %s', (_, fields, planning, mode, delivery, isBlocked) => {
  // 'steer' is what the person asks for, and the state decides what comes of it: a running task is
  // steered, one that waits for approval queues the message, and an idle one starts a turn. A
  // failed run blocks only while the task has no workspace path.
  const state = composerState(task(fields), planning, mode)
  expect([deliveryNow(state, 'steer'), state.isBlocked]).toEqual([delivery, isBlocked])
})

test('what opens a menu', () => {
  // A slash counts only at the very start and with no space after it, and the query comes back in
  // lower case. An empty string means an open menu without a filter; null means no menu.
  expect(['/', '/REV', '/a b', 'a /b', ''].map(slashQueryOf)).toEqual(['', 'rev', null, null, null])
  const texts = ['@', 'in @Sea', 'me@home', '@a b', 'a\n@b']
  expect(texts.map(mentionQueryOf)).toEqual(['', 'Sea', null, null, 'b'])
})
