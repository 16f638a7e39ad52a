import { cleanup, createEvent, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearComposerDrafts, getComposerDraft } from '../../../lib/drafts/composer-drafts'
import { Composer, type ComposerProps, KEEP_TEXT } from './Composer'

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
const sendButton = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Send' })

function open(props: Partial<ComposerProps> = {}) {
  const onSend = vi.fn<ComposerProps['onSend']>()
  const shown = (more: Partial<ComposerProps> = {}) => (
    <Composer onSend={onSend} hideMeta {...props} {...more} />
  )
  const { rerender } = render(shown())
  return { onSend, change: (more: Partial<ComposerProps>) => rerender(shown(more)) }
}

test('a message is sent once and leaves the field; blanks are none', async () => {
  const { onSend } = open()
  await userEvent.type(field(), '   {Enter}')
  expect(onSend).not.toHaveBeenCalled()
  expect(sendButton().disabled).toBe(true)
  await userEvent.type(field(), 'Hello {Enter}{Enter}')
  expect(onSend.mock.calls).toEqual([['Hello']])
  expect(field().value).toBe('')
})

test('the Enter of an input method writes, and never sends', () => {
  const { onSend } = open()
  fireEvent.change(field(), { target: { value: 'にほん' } })
  fireEvent.keyDown(field(), { key: 'Enter', isComposing: true })
  fireEvent.keyDown(field(), { key: 'Enter', keyCode: 229 })
  expect(onSend).not.toHaveBeenCalled()
})

test('a send that fails says why and keeps the text', async () => {
  const { onSend } = open()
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

test('why a text is no answer goes with the question', async () => {
  const { onSend, change } = open({ questionId: 'ask:1' })
  onSend.mockRejectedValueOnce(new Error('Pick one.'))
  await userEvent.type(field(), 'Hello{Enter}')
  expect((await screen.findByRole('alert')).textContent).toBe('Pick one.')
  change({ questionId: undefined })
  expect(screen.queryByRole('alert')).toBeNull()
})

test('what is written while a message is on its way stays', async () => {
  const { onSend } = open()
  let arrive = () => {}
  onSend.mockReturnValueOnce(new Promise<void>((resolve) => (arrive = resolve)))
  await userEvent.type(field(), 'First{Enter}')
  await userEvent.type(field(), ' and second')
  expect(sendButton().disabled).toBe(true)
  arrive()
  await waitFor(() => expect(field().value).toBe('and second'))
  onSend.mockResolvedValueOnce(KEEP_TEXT)
  await userEvent.type(field(), '{Enter}')
  await waitFor(() => expect(sendButton().disabled).toBe(false))
  expect(field().value).toBe('and second')
})

test('each task has its own text, error and output', async () => {
  const { onSend, change } = open({ conversationId: 'one' })
  await userEvent.click(screen.getByRole('button', { name: 'Add context' }))
  await userEvent.click(await screen.findByRole('menuitem', { name: 'Write it as a doc' }))
  onSend.mockRejectedValueOnce(new Error('No'))
  await userEvent.type(field(), 'To one{Enter}')
  await screen.findByRole('alert')
  change({ conversationId: 'two' })
  expect(field().value).toBe('')
  expect(screen.queryByRole('alert')).toBeNull()
  expect(screen.queryByText('Doc')).toBeNull()
  change({ conversationId: 'one' })
  expect(field().value).toBe('To one')
  await userEvent.type(field(), '{Enter}')
  expect(onSend).toHaveBeenLastCalledWith('To one', null, { output: 'doc' })
})

test('a new task is sent with its model, and with its output', async () => {
  const { onSend } = open({ sendsMeta: true, model: { id: 'gpt-5' } })
  await userEvent.type(field(), 'Hello{Enter}')
  expect(onSend).toHaveBeenLastCalledWith('Hello', { harness: 'vekko', model: 'gpt-5' })
})

test('a text from outside is put in once, below what is there, or sent at once', async () => {
  const { onSend, change } = open()
  await userEvent.type(field(), 'Mine')
  change({ prefill: { text: 'theirs', bump: 1, append: true } })
  await waitFor(() => expect(field().value).toBe('Mine\ntheirs'))
  change({ prefill: { text: 'theirs', bump: 1, append: true } })
  change({ prefill: { text: 'Instead', bump: 2, select: [0, 2] } })
  await waitFor(() => expect(field().value).toBe('Instead'))
  await waitFor(() => expect([field().selectionStart, field().selectionEnd]).toEqual([0, 2]))
  change({ prefill: { text: ' ', bump: 3, send: true } })
  change({ prefill: { text: 'Go', bump: 4, send: true } })
  await waitFor(() => expect(onSend.mock.calls).toEqual([['Go']]))
})

const file = (name: string, type = '', content = 'x') => new File([content], name, { type })

test('files come by pasting, dropping and choosing, and a failure is told', async () => {
  const onAttachFiles = vi.fn<(files: readonly File[]) => unknown>()
  open({ onAttachFiles })
  const names = () => onAttachFiles.mock.lastCall?.[0].map(({ name }) => name)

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

  const transfer = { types: ['Files'], items: [], files: [file('b.txt'), file('b.txt', '', 'xx')] }
  fireEvent.dragEnter(field(), { dataTransfer: transfer })
  expect(screen.getByText('Drop files to attach').getAttribute('aria-hidden')).toBe('false')
  onAttachFiles.mockRejectedValueOnce(new Error('Too large'))
  fireEvent.drop(field(), { dataTransfer: transfer })
  expect(names()).toEqual(['b.txt'])
  expect((await screen.findByRole('alert')).textContent).toBe('Too large')

  const picker = document.querySelector<HTMLInputElement>('input[type=file]')
  if (picker) await userEvent.upload(picker, [file('c.txt')])
  expect(names()).toEqual(['c.txt'])
  expect(screen.queryByRole('alert')).toBeNull()
})

test('a slash offers files and the skills of the project', async () => {
  open({ onAttachFiles: vi.fn(), project: { name: 'Pricing' } })
  await userEvent.type(field(), 'Use /')
  const options = () => screen.getAllByRole('option').map(({ textContent }) => textContent)
  await waitFor(() =>
    expect(options()).toEqual(['add-filesOpen file picker', 'reportWrites reports']),
  )
  await userEvent.keyboard('{ArrowUp}{Enter}')
  await waitFor(() => expect(field().value).toBe('Use /report '))
  expect(document.querySelector('.overlay-slash-mention')?.textContent).toBe('/report')
  await userEvent.type(field(), '/wri{Escape}')
  expect(screen.queryByRole('listbox')).toBeNull()
})

test('an effort that the model lacks goes back to its own', () => {
  const onEffortChange = vi.fn()
  const modelMeta = { modelEfforts: { a: { efforts: ['low', 'high'], default: 'low' }, b: {} } }
  const models = [{ id: 'a' }, { id: 'b' }]
  const { change } = open({ models, modelMeta, model: { id: 'a' }, effort: 'high', onEffortChange })
  expect(screen.getByLabelText('Reasoning effort').textContent).toContain('High')
  expect(onEffortChange).not.toHaveBeenCalled()
  change({ effort: 'max' })
  expect(onEffortChange).toHaveBeenLastCalledWith('')
  onEffortChange.mockClear()
  change({ model: { id: 'b' }, effort: 'high' })
  expect(onEffortChange).toHaveBeenLastCalledWith('')
})

test('typing is told when it begins and a second after it ends', async () => {
  const onTypingChange = vi.fn()
  open({ onTypingChange, conversationId: 'one' })
  await userEvent.type(field(), 'abc')
  expect(onTypingChange.mock.calls).toEqual([[true]])
  expect(getComposerDraft('one')).toBe('abc')
  cleanup()
  expect(onTypingChange.mock.calls).toEqual([[true], [false]])
})
