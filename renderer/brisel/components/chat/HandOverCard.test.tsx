import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { applyTurnEvent, createTurnActivity } from '../../lib/turn/turn-activity'
import type { BrowserControls } from '../../state/browser/controls'
import { BrowserContext } from './contexts'
import { HandOverCard, type HandOverCalls } from './HandOverCard'

afterEach(cleanup)

const PROMPT =
  "Your turn on www.mill.example: Sign in\n\nUse the browser beside the chat, and click Done in the browser when you're finished."

function show({ ended = false, isYours = true, prompt = PROMPT, paneShown = false } = {}) {
  const asked = { type: 'response.ask_user', question_id: 'browser:hand:1', prompt }
  const [step] = applyTurnEvent(createTurnActivity(), asked).steps
  if (step?.badge !== 'AskUser') throw new Error('This was no question')
  const browser = {
    sessionId: 's',
    isYours,
    paneShown,
    openBrowser: vi.fn(),
    continueTask: vi.fn(),
    stopTask: vi.fn(),
    agentLabel: 'Vekko',
  } satisfies BrowserControls
  const calls = {
    handBack: vi.fn<HandOverCalls['handBack']>().mockResolvedValue('sent'),
    submit: vi.fn<HandOverCalls['submit']>().mockResolvedValue({ status: 'ok' }),
  }
  render(
    <BrowserContext value={browser}>
      <HandOverCard step={step} conversationId="t" ended={ended} calls={calls} />
    </BrowserContext>,
  )
  return { browser, ...calls }
}
const press = (name: string) =>
  act(async () => void fireEvent.click(screen.getByRole('button', { name })))

test('gives the browser back once, and waits for what comes of it', async () => {
  const { browser, handBack } = show()
  screen.getByText('mill.example')
  screen.getByText('Open browser')
  await press('Done, continue')
  await press('Done, continue')
  expect(handBack).toHaveBeenCalledExactlyOnceWith('s')
  expect(browser.continueTask).not.toHaveBeenCalled()
})

test('lets a task go on whose turn has ended', async () => {
  const { browser } = show({ ended: true, paneShown: true })
  expect(screen.queryByText('Open browser')).toBeNull()
  expect(screen.queryByRole('button', { name: 'More actions' })).toBeNull()
  await press('Done, continue')
  expect(browser.continueTask).toHaveBeenCalledOnce()
})

test('says that the browser is still theirs only while it is', () => {
  show({ ended: true })
  screen.getByText(/^The browser is still yours/)
  cleanup()
  show({ ended: true, isYours: false })
  screen.getByText("When you're finished in the browser, click Done, continue.")
})

test('says why nothing was given back, and can try again', async () => {
  const { handBack } = show()
  handBack.mockRejectedValueOnce(new Error('gone'))
  await press('Done, continue')
  expect(screen.getByRole('alert').textContent).toBe("There's no browser to hand back here.")
  await press('Done, continue')
  expect(screen.queryByRole('alert')).toBeNull()
})

test('is nothing for another question', () => {
  show({ prompt: 'Which bread?' })
  expect(screen.queryByTestId('hand-over-card')).toBeNull()
})
