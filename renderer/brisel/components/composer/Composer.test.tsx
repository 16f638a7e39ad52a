/*
 * Drives the composer as a person would, by typing, pasting, dropping and choosing from menus, and
 * checks what reaches `onSend`, the field and the stores. `open` draws it beside an answer inside
 * `.screen-main`, which is the element that takes drops for the whole screen. Stores outlive a
 * single test: drafts are cleared before each one, and a test that depends on other state sets it
 * up or counts from what it finds.
 */
import {
  act,
  cleanup,
  createEvent,
  fireEvent,
  render,
  screen,
  waitFor,
} from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearComposerDrafts, getComposerDraft } from '../../../lib/drafts/composer-drafts'
import type { AskUserStep } from '../../lib/turn/types'
import { changeSettings } from '../../state/data/settings'
import {
  composerAttachments,
  newTaskPicks,
  pickForNewTask,
  prefillComposer,
} from '../../state/store/composer'
import { isServerOnline } from '../../state/store/server'
import { setTasks } from '../../state/store/tasks'
import { workOf, type LiveTurn } from '../../state/store/work'
import { Composer, type ComposerProps } from './Composer'
import { KEEP_TEXT } from './composer-send'

// One skill for each case: offered anywhere, switched off, and bound to the project 'other'.
vi.mock('../../api/skills', () => ({
  fetchSkills: () =>
    Promise.resolve({
      canShare: false,
      skills: [
        { label: 'report', description: 'Writes reports' },
        { label: 'hidden', enabled: false },
        { label: 'elsewhere', project: 'other' },
      ],
    }),
}))

beforeEach(clearComposerDrafts)
afterEach(cleanup)

const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
const sendButton = () => screen.getByRole<HTMLButtonElement>('button', { name: /^Send/ })

/**
 * `change` draws the same mounted composer again. Its props are laid over those given to `open`,
 * not over those of an earlier `change`.
 */
function open(props: Partial<ComposerProps> = {}) {
  const onSend = vi.fn<ComposerProps['onSend']>()
  const shown = (more: Partial<ComposerProps> = {}) => (
    <div className="screen-main">
      <p>An answer</p>
      <Composer onSend={onSend} {...props} {...more} />
    </div>
  )
  const { rerender } = render(shown())
  return { onSend, change: (more: Partial<ComposerProps>) => rerender(shown(more)) }
}

test('a message is sent once and leaves the field; blanks are none', async () => {
  const { onSend } = open()
  await userEvent.type(field(), '   {Enter}')
  expect(onSend).not.toHaveBeenCalled()
  expect(sendButton().disabled).toBe(true)
  // The field still holds the three blanks from before, so the text is trimmed at both ends to
  // 'Hello'. The second Enter must not send anything more.
  await userEvent.type(field(), 'Hello {Enter}{Enter}')
  expect(onSend.mock.calls).toEqual([['Hello', {}]])
  expect(field().value).toBe('')
})

test('the Enter of an input method writes, and never sends', () => {
  const { onSend } = open()
  fireEvent.change(field(), { target: { value: 'にほん' } })
  // Browsers tell of an input method in two ways, by `isComposing` or by key code 229, and each
  // must be enough by itself.
  fireEvent.keyDown(field(), { key: 'Enter', isComposing: true })
  fireEvent.keyDown(field(), { key: 'Enter', keyCode: 229 })
  expect(onSend).not.toHaveBeenCalled()
})

test('a send that fails says why and keeps the text', async () => {
  const { onSend } = open()
  // Three sends in turn: an Error whose message is shown, a bare string that gives the general
  // text, and then the mock's default, which succeeds and takes the alert away.
  onSend.mockRejectedValueOnce(new Error('The server is away.')).mockRejectedValueOnce('?')
  await userEvent.type(field(), 'Hello{Enter}')
  expect((await screen.findByRole('alert')).textContent).toBe('The server is away.')
  expect(field().value).toBe('Hello')
  await userEvent.type(field(), '{Enter}')
  await waitFor(() => expect(screen.getByRole('alert').textContent).toBe('Could not send.'))
  await userEvent.type(field(), '{Enter}')
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull())
  expect(field().value).toBe('')
})

/** What the agent asks in a task right now. */
function ask(id: string | null): void {
  // Only the few fields that these tests need, hence the casts. The turn is changed before
  // `setTasks`, so that whatever is drawn because of the tasks already finds the new question.
  const data = { question_id: id, options: [], answer: null }
  const steps = id ? [{ badge: 'AskUser', data } as unknown as AskUserStep] : []
  workOf('one').turn = { activity: { steps } } as unknown as LiveTurn
  act(() => setTasks([{ id: 'one', title: '', messages: [] }]))
}

test('why a text is no answer goes with the question', async () => {
  ask('ask:1')
  const { onSend } = open({ taskId: 'one' })
  onSend.mockRejectedValueOnce(new Error('Pick one.'))
  await userEvent.type(field(), 'Hello{Enter}')
  expect((await screen.findByRole('alert')).textContent).toBe('Pick one.')
  // Nothing was typed or sent since the error: the end of the question alone must remove it.
  ask(null)
  expect(screen.queryByRole('alert')).toBeNull()
})

test('what is written while a message is on its way stays', async () => {
  const { onSend } = open()
  // The promise's executor runs at once, so `arrive` is already the real resolver before anything
  // is sent.
  let arrive = () => {}
  onSend.mockReturnValueOnce(new Promise<void>((resolve) => (arrive = resolve)))
  await userEvent.type(field(), 'First{Enter}')
  // There is no task yet, so this Enter sends nothing while the first message is on its way. The
  // next test shows that it does inside a task.
  await userEvent.type(field(), ' and second{Enter}')
  expect(onSend).toHaveBeenCalledOnce()
  // Whoever types slowly finds a spinner in its place.
  const button = screen.queryByRole<HTMLButtonElement>('button', { name: 'Send' })
  // Passes when the button is gone, which gives undefined, and when it is there but disabled. Only
  // an enabled button fails.
  expect(button?.disabled).not.toBe(false)
  expect(await screen.findByText('Sending…')).toBeTruthy()
  arrive()
  // Of 'First and second' just the part that was sent is gone, together with the blank after it.
  await waitFor(() => expect(field().value).toBe('and second'))
  // An `onSend` that resolves to `KEEP_TEXT` ends the sending but leaves the field as it is.
  onSend.mockResolvedValueOnce(KEEP_TEXT)
  await userEvent.type(field(), '{Enter}')
  await waitFor(() => expect(sendButton().disabled).toBe(false))
  expect(field().value).toBe('and second')
})

test('in a task, Enter on the next message sends it after the one that is leaving', async () => {
  const { onSend } = open({ taskId: 'one' })
  let arrive = () => {}
  onSend.mockReturnValueOnce(new Promise<void>((resolve) => (arrive = resolve)))
  // The second Enter has nothing new to send. The third marks ' and second' to follow the first
  // message, and ' third' has no Enter, so it must stay in the field.
  await userEvent.type(field(), 'First{Enter}{Enter} and second{Enter} third')
  expect(onSend).toHaveBeenCalledOnce()
  arrive()
  await waitFor(() => expect(field().value).toBe('third'))
  expect(onSend.mock.calls).toEqual([
    ['First', {}],
    ['and second', {}],
  ])
})

test('a message leaves once, also when its task is left and opened again meanwhile', async () => {
  const first = open({ taskId: 'left' })
  let fail: (reason: Error) => void = () => {}
  first.onSend.mockReturnValueOnce(new Promise<void>((_, reject) => (fail = reject)))
  await userEvent.type(field(), 'First{Enter}')
  // Unmounts the composer while its message is still open, so what is known of the sending has to
  // live outside the component.
  cleanup()
  const again = open({ taskId: 'left' })
  await userEvent.type(field(), '{Enter}')
  expect(await screen.findByText('Sending…')).toBeTruthy()
  expect(again.onSend).not.toHaveBeenCalled()
  // Rejects the promise that the first composer was given, yet the one opened later must show the
  // reason and hold the text.
  fail(new Error('The file is too large.'))
  expect((await screen.findByRole('alert')).textContent).toBe('The file is too large.')
  expect(field().value).toBe('First')
  await userEvent.type(field(), '{Enter}')
  // The only call of the second `onSend`: the Enter pressed during the sending was not saved up
  // for later.
  expect(again.onSend.mock.calls).toEqual([['First', {}]])
})

test('each task has its own text, error and output', async () => {
  const { onSend, change } = open({ taskId: 'one' })
  await userEvent.click(screen.getByRole('button', { name: 'Add context' }))
  await userEvent.click(await screen.findByRole('menuitem', { name: 'Write it as a doc' }))
  onSend.mockRejectedValueOnce(new Error('No'))
  await userEvent.type(field(), 'To one{Enter}')
  await screen.findByRole('alert')
  // The same mounted composer gets another task, so text, error and output must go by the task and
  // not by the mount.
  change({ taskId: 'two' })
  expect(field().value).toBe('')
  expect(screen.queryByRole('alert')).toBeNull()
  expect(screen.queryByText('Doc')).toBeNull()
  change({ taskId: 'one' })
  expect(field().value).toBe('To one')
  await userEvent.type(field(), '{Enter}')
  // The choice of a doc outlasts both the failed send and the visit to the other task.
  expect(onSend).toHaveBeenLastCalledWith('To one', { output: 'doc' })
})

test('a text from outside is put in once, below what is there, or sent at once', async () => {
  const { onSend, change } = open()
  await userEvent.type(field(), 'Mine')
  act(() => prefillComposer({ text: 'theirs', append: true }))
  await waitFor(() => expect(field().value).toBe('Mine\ntheirs'))
  // Another render must not put the same text in again.
  change({ placeholder: 'Drawn again' })
  // Without `append` the text replaces what is there, and `select` marks its first two characters.
  act(() => prefillComposer({ text: 'Instead', select: [0, 2] }))
  await waitFor(() => expect(field().value).toBe('Instead'))
  await waitFor(() => expect([field().selectionStart, field().selectionEnd]).toEqual([0, 2]))
  // A blank text is not sent even when asked for, so 'Go' is the only call at the end.
  act(() => prefillComposer({ text: ' ', send: true }))
  act(() => prefillComposer({ text: 'Go', send: true }))
  await waitFor(() => expect(onSend.mock.calls).toEqual([['Go', {}]]))
})

/**
 * The content decides the size, and files of one name and one size count as the same: 'x' and 'xx'
 * make two different files.
 */
const file = (name: string, type = '', content = 'x') => new File([content], name, { type })

test('files come by pasting, dropping and choosing', async () => {
  open()
  // Attachments add up over the steps of this test, so each look starts behind those already
  // counted.
  let known = 0
  /** Those that came since the last look. */
  const names = () => {
    const all = composerAttachments('new').map(({ name }) => name)
    const fresh = all.slice(known)
    known = all.length
    return fresh
  }
  // This name is what marks it as a copied picture, so it is attached under a new, unique name.
  // The two a.txt differ in size, 1 and 2 bytes, and both stay.
  const image = file('image.png', 'image/png')
  const paste = createEvent.paste(field(), {
    clipboardData: { items: [], files: [image, file('a.txt'), file('a.txt', '', 'xx')] },
  })
  fireEvent(field(), paste)
  expect(paste.defaultPrevented).toBe(true)
  expect(names()).toEqual([
    expect.stringMatching(/^clipboard_\d+_[\da-f]{8}\.png$/),
    'a.txt',
    'a.txt',
  ])
  expect(screen.getByText(/^Attached: clipboard_.+, a\.txt/)).toBeTruthy()

  // An `alt` is not text content, so the first page has no words and its picture is attached. The
  // table has the word '12': the picture is left out, and the paste is not cancelled, so the
  // browser can insert the text.
  for (const [html, attached] of [
    ['<img src="x.png" alt="A cat">', 1],
    ['<style>td{}</style><table><tr><td>12</td></tr></table>', 0],
  ] as const) {
    const copy = createEvent.paste(field(), {
      clipboardData: { items: [], files: [image], getData: () => html },
    })
    fireEvent(field(), copy)
    expect([names().length, copy.defaultPrevented]).toEqual([attached, attached > 0])
  }

  // The condition is there for the type alone. Without an input nothing would be uploaded, and the
  // next check would fail.
  const picker = document.querySelector<HTMLInputElement>('input[type=file]')
  if (picker) await userEvent.upload(picker, [file('c.txt')])
  expect(names()).toEqual(['c.txt'])
})

test('files can be dropped anywhere on the screen, pictures of a page only on the composer', () => {
  open()
  const isOffered = () =>
    screen.getByText('Drop files to attach').getAttribute('aria-hidden') === 'false'
  const names = () => composerAttachments('new').map(({ name }) => name)
  const answer = screen.getByText('An answer')
  // Two of one name from different folders, and one of them twice.
  const files = [file('b.txt'), file('b.txt', '', 'xx'), file('b.txt')]
  const dataTransfer = { types: ['Files'], items: [], files }
  const before = names().length
  fireEvent.dragEnter(answer, { dataTransfer })
  expect(isOffered()).toBe(true)
  // `hasLeft` goes by `relatedTarget`, so it is put on the event by hand. The field lies inside
  // the screen and the body around it, so only the second move ends the offer.
  const leaveTo = (relatedTarget: Element) =>
    fireEvent(answer, Object.assign(createEvent.dragLeave(answer), { relatedTarget }))
  leaveTo(field())
  expect(isOffered()).toBe(true)
  leaveTo(document.body)
  expect(isOffered()).toBe(false)
  fireEvent.drop(answer, { dataTransfer })
  // Three files were dropped, and the third repeats the first in name and size.
  expect(names().slice(before)).toEqual(['b.txt', 'b.txt'])

  // The 'text/html' type beside 'Files' is what tells a picture dragged out of a page from a file.
  const picture = { types: ['text/html', 'Files'], items: [], files: [file('c.png')] }
  // The return to the answer matters: the offer must end there by the next `dragover`, without any
  // `dragleave`.
  for (const [target, offered] of [
    [answer, false],
    [field(), true],
    [answer, false],
  ] as const) {
    fireEvent.dragOver(target, { dataTransfer: picture })
    expect(isOffered()).toBe(offered)
  }
  fireEvent.drop(answer, { dataTransfer: picture })
  expect(names().slice(before)).toEqual(['b.txt', 'b.txt'])
  fireEvent.drop(field(), { dataTransfer: picture })
  expect(names().slice(before)).toEqual(['b.txt', 'b.txt', 'c.png'])
})

test('a slash offers files and the skills of the project', async () => {
  open({ project: { name: 'Pricing' } })
  await userEvent.type(field(), 'Use /')
  const options = () => screen.getAllByRole('option').map(({ textContent }) => textContent)
  // The skills come from a promise, so the list is complete only after a while. 'hidden' is
  // switched off and 'elsewhere' belongs to another project.
  await waitFor(() =>
    expect(options()).toEqual(['add-filesOpen file picker', 'reportWrites reports']),
  )
  // Going up from the first option leads round to the last, which is the skill.
  await userEvent.keyboard('{ArrowUp}{Enter}')
  await waitFor(() => expect(field().value).toBe('Use /report '))
  expect(document.querySelector('.overlay-slash-mention')?.textContent).toBe('/report')
  await userEvent.type(field(), '/wri{Escape}')
  expect(screen.queryByRole('listbox')).toBeNull()
  cleanup()
  // A task has a project of its own.
  setTasks([{ id: 'c1', title: 'Rye', projectName: 'other', messages: [] }])
  open({ taskId: 'c1' })
  await userEvent.type(field(), '/else')
  // This task's project is 'other', so the skill that was missing above is offered now.
  expect(options()).toEqual(['elsewhere'])
})

test('an effort that the model lacks goes back to its own', () => {
  isServerOnline.set(true)
  // Model a knows two efforts and b none at all.
  changeSettings({
    recommendedModels: { 'quorl-cloud': ['a', 'b'] },
    modelEfforts: { a: { efforts: ['low', 'high'], default: 'low' }, b: {} },
  })
  pickForNewTask({ model: 'a', effort: 'high' })
  open()
  const effort = () => newTaskPicks.get().effort
  expect(screen.getByLabelText('Reasoning effort').textContent).toContain('High')
  expect(effort()).toBe('high')
  // 'max' is not among the efforts of a, so the pick is dropped. Below, 'high' is dropped as well,
  // because b has no efforts.
  act(() => pickForNewTask({ effort: 'max' }))
  expect(effort()).toBe('')
  act(() => pickForNewTask({ model: 'b', effort: 'high' }))
  expect(effort()).toBe('')
})

test('the model of one’s own provider is called by its name', () => {
  pickForNewTask({ model: 'model-router' })
  changeSettings({ planningProvider: 'openai-compatible', planningModel: 'small-model' })
  open()
  // The pick says 'model-router', but with this provider the label takes the name from
  // `planningModel`.
  expect(screen.getByLabelText('Choose model').textContent).toContain('small-model')
})

test('where practice has ended, the composer names who answers in its place', () => {
  pickForNewTask({ model: 'verdile_ruv' })
  // 'large-model' leads the list of models while 'small-model' leads the pair, so the name
  // expected at the end cannot come from the head of that list.
  changeSettings({
    planningProvider: 'quorl-cloud',
    planningModel: 'verdile_ruv',
    recommendedModels: {
      'quorl-cloud': ['verdile_ruv', 'verdile_kai'],
      'openai-compatible': ['large-model', 'small-model'],
    },
    recommendedPair: { 'openai-compatible': ['small-model', 'small-model', 'large-model'] },
  })
  open()
  const shown = () => screen.getByLabelText('Choose model').textContent
  expect(shown()).toContain('verdile_ruv')
  act(() => changeSettings({ hostedStandIn: 'openai-compatible' }))
  expect(shown()).toContain('small-model')
})

test('typing is told when it begins and a second after it ends', async () => {
  const onTypingChange = vi.fn()
  open({ onTypingChange, taskId: 'one' })
  await userEvent.type(field(), 'abc')
  // Three keys, but the beginning is told once.
  expect(onTypingChange.mock.calls).toEqual([[true]])
  expect(getComposerDraft('one')).toBe('abc')
  // Unmounting tells the end at once, with no wait for the pause after the last key.
  cleanup()
  expect(onTypingChange.mock.calls).toEqual([[true], [false]])
})
