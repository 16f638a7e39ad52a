import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  clearComposerDrafts,
  getComposerDraft,
  setComposerDraft,
} from '../../../lib/drafts/composer-drafts'
import type { ComposerPrefill } from '../../components/composer/Composer'
import { OWN_WORK_INSTRUCTION } from '../../lib/task-modes/own-work-jobs'
import { TASK_MODES } from '../../lib/task-modes/task-modes'
import { HomeScreen, type HomeScreenProps } from './HomeScreen'

vi.mock('../../api/skills', () => ({
  fetchSkills: () => Promise.resolve({ canShare: false, skills: [] }),
}))

beforeEach(() => {
  clearComposerDrafts()
  sessionStorage.clear()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
const press = async (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }))

/** The screen with an owner that passes prefills back, as the App does. */
function open(props: Partial<HomeScreenProps> = {}) {
  const onSend = vi.fn<HomeScreenProps['onSend']>(() => true)
  let bump = 0
  function Owner() {
    const [prefill, setPrefill] = useState<ComposerPrefill | null>(null)
    return (
      <HomeScreen
        serverOnline
        configReady
        skipIntro
        onSend={onSend}
        prefill={prefill}
        onPrefill={(text, select, send) => setPrefill({ text, select, send, bump: ++bump })}
        {...props}
      />
    )
  }
  render(<Owner />)
  return onSend
}

test('a kind of task is told to the agent, and is gone after the send', async () => {
  const onSend = open()
  await press('Build website')
  expect(field().placeholder).toBe('Describe the website you want to build')
  await userEvent.type(field(), 'For my bakery{Enter}')
  expect(onSend).toHaveBeenCalledWith('For my bakery\n\nBuild a website.', {
    harness: 'vekko',
    model: 'model-router',
    taskMode: { task_mode: 'website', mode_line: 'appended', example_placed: false },
  })
  await waitFor(() => expect(screen.getByRole('button', { name: 'Build website' })).toBeTruthy())
})

test('a sample goes into the composer and is sent as it stands', async () => {
  const onSend = open()
  const sample = TASK_MODES.at(-1)?.samples[0]
  await press('Create games')
  await press('Classic snake game')
  await waitFor(() => expect(field().value).toBe(sample?.prompt))
  await userEvent.type(field(), '{Enter}')
  expect(onSend.mock.lastCall?.[0]).toBe(sample?.prompt)
  expect(onSend.mock.lastCall?.[1].taskMode).toMatchObject({
    mode_line: 'example',
    example_placed: true,
  })
})

describe('a start from own work', () => {
  test('asks for material before a job can be sent, and keeps what is there', async () => {
    const onSend = open({ ownWorkRequest: 1 })
    await press('Build the next monthly report from these numbers.')
    await waitFor(() => expect(field().value).toMatch(/numbers\. $/))
    expect(screen.getByText(/^Now add what it should work on/)).toBeTruthy()
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Send' }).disabled).toBe(true)
    await userEvent.type(field(), '4, 8, 15')
    expect(screen.queryByText(/^Now add what it should work on/)).toBeNull()

    onSend.mockReturnValueOnce(false)
    await userEvent.type(field(), '{Enter}')
    const message = `Build the next monthly report from these numbers. ${OWN_WORK_INSTRUCTION}\n\n4, 8, 15`
    expect(onSend).toHaveBeenCalledWith(message, expect.objectContaining({ startVia: 'checklist' }))
    expect(field().value).toMatch(/4, 8, 15$/)
    expect(screen.getByRole('button', { name: 'Remove Your work mode' })).toBeTruthy()
  })

  test('takes back only what it put there', async () => {
    open({ ownWorkRequest: 1 })
    await press('Build the next monthly report from these numbers.')
    await waitFor(() => expect(field().value).not.toBe(''))
    await press('Remove Your work mode')
    await waitFor(() => expect(field().value).toBe(''))
  })
})

test('a prompt from the hosted pages fills an empty composer, never a written one', async () => {
  const entry = { entrySource: 'console', modeId: 'games', sampleId: 'neon-falling-blocks' }
  const handOff = () =>
    sessionStorage.setItem('vekko.consoleHandoff', JSON.stringify({ ...entry, at: Date.now() }))
  handOff()
  open()
  await waitFor(() => expect(field().value).toMatch(/neon signs/))
  expect(screen.getByText("Edit this prompt, then send when you're ready.")).toBeTruthy()
  cleanup()
  setComposerDraft('new', 'My own words')
  handOff()
  open()
  await act(async () => {})
  expect(field().value).toBe('My own words')
  expect(getComposerDraft('new')).toBe('My own words')
})

test('without a provider the composer gives way to how to get one', async () => {
  const onOpenSettings = vi.fn()
  open({ configReady: false, onOpenSettings })
  expect(screen.queryByRole('textbox')).toBeNull()
  await press('Open Settings')
  expect(onOpenSettings).toHaveBeenCalledWith('agent')
})

test('the greeting is typed once the server is there, while people already write', () => {
  vi.useFakeTimers()
  open({ skipIntro: false, greeting: 'Hello' })
  expect(field()).toBe(document.activeElement)
  const said = () => document.querySelector('.home-greeting-text')?.textContent
  for (const ms of [500, 700, 420, 22, 22]) act(() => void vi.advanceTimersByTime(ms))
  expect(said()).toBe('He')
  for (const ms of [22, 22, 22, 380]) act(() => void vi.advanceTimersByTime(ms))
  expect(said()).toBe('Hello')
})
