/*
 * Draws the approval, plan and question cards and answers them by key, click and typing. The clock
 * is a variable that stands still until a test moves it, because the tray ignores Enter and Escape
 * in the first 300 ms of a card. Some tests unmount a card or draw the next one while an answer is
 * still open, to show which text and which key presses carry over.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readSession } from '../../../api/coding/records/session'
import { CodeApprovalDecision, type ApprovalDecision } from './CodeApprovalDecision'
import { CodePlanDecision } from './CodePlanDecision'
import { CodeQuestionForm, type QuestionAnswers } from './CodeQuestionForm'

let now = 0
beforeEach(() => {
  now = 0
  // The tray reads this clock when a card mounts and again at each key, so a test sets the card's
  // age exactly.
  vi.spyOn(performance, 'now').mockImplementation(() => now)
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

function approvalOf(id: string) {
  const { pending_approval: approval } = readSession({
    pending_approval: { id, kind: 'command', detail: `rm ${id}`, allow_session: true },
  })
  // Fails loudly if the parser drops the record, and narrows the type for the callers.
  if (!approval) throw new Error('no approval')
  return approval
}

test('a key allows the command that was read, and never the next one', () => {
  const onDecision = vi.fn<(decision: ApprovalDecision) => void>()
  const card = (id: string) => (
    <CodeApprovalDecision approval={approvalOf(id)} busy={false} onDecision={onDecision} />
  )
  const { rerender } = render(card('one'))
  // Sends the key to whatever has the focus, as a browser would, so the test also relies on the
  // card taking the focus. The result is false when a handler has prevented the default.
  const press = (more: object = {}) =>
    fireEvent.keyDown(document.activeElement ?? document.body, { key: 'Enter', ...more })
  // The card mounted at 0 and is now 1000 ms old, well past the 300 ms.
  now = 1000
  press()
  expect(onDecision.mock.calls).toEqual([['approve_once']])

  // Another id mounts a new card, at 1000. The clock has not moved, so the next Enter finds a card
  // 0 ms old and is dropped.
  rerender(card('two'))
  press()
  // Age no longer protects the card from here on: the repeat is dropped because the key is held,
  // and the other press because of Ctrl.
  now = 5000
  press({ repeat: true })
  press({ ctrlKey: true })
  screen.getByRole('button', { name: 'Allow once' }).focus()
  // A browser presses the button for each repeat that nobody has stopped.
  expect(press({ repeat: true })).toBe(false)
  expect(onDecision).toHaveBeenCalledTimes(1)
  // A fresh Escape on a card that is 4000 ms old counts, which shows that the card was not simply
  // deaf.
  fireEvent.keyDown(screen.getByRole('region'), { key: 'Escape' })
  expect(onDecision.mock.calls.at(-1)).toEqual(['deny'])
})

test('who writes goes on writing while a card comes', async () => {
  render(<textarea aria-label="draft" />)
  screen.getByRole('textbox').focus()
  const onDecision = vi.fn<(decision: ApprovalDecision) => void>()
  render(<CodeApprovalDecision approval={approvalOf('a')} busy={false} onDecision={onDecision} />)
  now = 1000
  // The textarea has kept the focus, so the keys never pass through the card: Enter breaks the
  // line, and Escape denies nothing.
  await userEvent.keyboard('yes{Enter}{Escape}')
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('yes\n')
  expect(onDecision).not.toHaveBeenCalled()
  // Nobody allows what they have not heard, wherever the focus is.
  const asked = 'Run this command? rm a'
  screen.getByRole('region', { name: 'Approval required', description: asked })
  await screen.findByText(`Approval required. ${asked}`)
})

test('changes to a plan wait for who looks elsewhere meanwhile', async () => {
  let end = () => {}
  // Holds the answer to the revision open until `end` is called, so that cards can come and go in
  // between.
  const revised = new Promise<void>((resolve) => (end = resolve))
  const onRevise = vi.fn<(changes: string) => Promise<void>>(() => revised)
  const card = (
    <CodePlanDecision taskId="one" busy={false} onBuild={async () => {}} onRevise={onRevise} />
  )
  render(card)
  await userEvent.click(screen.getByRole('button', { name: 'Revise plan' }))
  await userEvent.type(screen.getByRole('textbox'), 'Smaller steps')
  cleanup()
  // The kept text opens the field by itself, so 'Update plan' is there without another press on
  // 'Revise plan'.
  const { unmount } = render(card)
  await userEvent.click(screen.getByRole('button', { name: 'Update plan' }))
  expect(onRevise.mock.calls).toEqual([['Smaller steps']])
  // The new plan may be ready before the answer is, and has a card of its own.
  unmount()
  // This card mounts while 'Smaller steps' is still kept, and so begins with its field open. When
  // the answer comes, the unmounted card clears the kept text, and this one must close its field.
  render(card)
  end()
  await screen.findByRole('button', { name: 'Build from plan' })
  expect(screen.queryByRole('textbox')).toBeNull()
})

test('questions are answered together; a refusal keeps what was written', async () => {
  const { pending_question: question } = readSession({
    pending_question: {
      id: 'set',
      questions: [
        {
          id: 'a',
          question: 'Which?',
          isOther: true,
          options: [{ label: 'Red' }, { label: 'Blue' }],
        },
        { id: 'b', question: 'The key?', isSecret: true, options: [{ label: '1234' }] },
      ],
    },
  })
  if (!question) throw new Error('no question')
  // The first call is refused, which leads to the alert and leaves the fields as they were.
  const onAnswer = vi
    .fn<(answers: QuestionAnswers) => Promise<void>>()
    .mockRejectedValueOnce(new Error('Away.'))
  render(<CodeQuestionForm question={question} busy={false} onAnswer={onAnswer} />)
  now = 1000
  const own = screen.getByLabelText<HTMLInputElement>('Or write your own answer')
  await userEvent.type(own, 'Green')
  // Picking Blue replaces the written 'Green', since both are the same answer. The option '1234'
  // belongs to the private question and must not be on the page.
  await userEvent.click(screen.getByRole('radio', { name: 'Blue' }))
  expect([own.value, screen.queryByText('1234')]).toEqual(['', null])
  const secret = screen.getByLabelText<HTMLInputElement>('Private answer')
  expect(secret.type).toBe('password')
  // Enter in the field submits the form. The spaces are trimmed from what is sent, but are still
  // in the field after the refusal.
  await userEvent.type(secret, ' k {Enter}')
  expect(onAnswer.mock.calls).toEqual([[{ a: ['Blue'], b: ['k'] }]])
  expect((await screen.findByRole('alert')).textContent).toBe('Away.')
  expect(secret.value).toBe(' k ')
})
