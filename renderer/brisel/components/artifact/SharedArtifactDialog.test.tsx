/*
 * Takes the dialog for a shared file through a refusal, a close during the wait and a success.
 * Fetch is replaced by promises that the test answers by hand, so it decides what happens before
 * an answer comes.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { useStore } from '../../../lib/store'
import { useLast } from '../../../lib/use-last'
import { openedArtifact } from '../../state/artifacts/opened'
import { awaitedShare } from '../../state/artifacts/shared-preview'
import { SharedArtifactDialog } from './SharedArtifactDialog'

afterEach(() => vi.unstubAllGlobals())

/**
 * The last target is kept after the store is emptied, so the dialog can be drawn with open false.
 */
function Dialogs() {
  const awaited = useStore(awaitedShare)
  const target = useLast(awaited)
  return target && <SharedArtifactDialog open={awaited !== null} target={target} />
}

test('a shared file is waited for, unless the person closes that', async () => {
  const answers: ((answer: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise<Response>((resolve) => answers.push(resolve)))
  // Returns only once the request is out. As tell takes each answer off the list, the count starts
  // from zero every time.
  const tap = async (artifact_id: string) => {
    act(() => awaitedShare.set({ project_id: 'p', artifact_id }))
    await screen.findByRole('dialog', { name: 'Loading preview…' })
    await expect.poll(() => answers.length).toBe(1)
  }
  const tell = (status: number, title = '') =>
    act(async () => answers.pop()?.(Response.json({ id: 'a', title }, { status })))
  render(<Dialogs />)

  await tap('gone')
  await tell(404)
  await screen.findByRole('dialog', { name: 'Could not open this artifact for review' })

  await tap('closed')
  // Closed while the request still runs: its late answer must open nothing.
  act(() => awaitedShare.set(null))
  await tell(200, 'Too late')
  expect(openedArtifact.get()).toBeNull()

  await tap('there')
  await tell(200, 'Roof offers')
  await expect.poll(() => openedArtifact.get()?.artifact.title).toBe('Roof offers')
  expect(awaitedShare.get()).toBeNull()
})
