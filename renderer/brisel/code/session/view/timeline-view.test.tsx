/*
 * Tests the timeline as a person meets it, from the server's answers to the words and buttons on
 * the page. Most tests call open, which stubs fetch, loads the events through the live hook and
 * renders CodeTimeline with a fixed session. The last one renders DiffPatchView alone, as picking
 * lines needs no task.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { setLanguagePreference } from '../../../../lib/i18n'
import type { CodingEvent } from '../../../api/coding/records/events'
import { readSession } from '../../../api/coding/records/session'
import { DiffPatchView } from '../diffs/DiffPatchView'
import { useCodeSessionLive } from '../live/use-code-session-live'
import { event } from '../testing'
import { CodeTimeline } from './CodeTimeline'

/**
 * Gives each task its own id, so that nothing kept under an id in one test turns up in the next.
 */
let opened = 0

/** Opens a task of which the server tells these events. */
function open(events: readonly CodingEvent[], fields: object = {}, onOpenReview?: () => void) {
  opened += 1
  const id = `task-${opened}`
  const session = readSession({ id, status: 'completed', ...fields })
  vi.stubGlobal('fetch', async (url: string) => {
    // A stream that never sends or closes, so every event comes from the history.
    if (url.includes('/stream')) return new Response(new ReadableStream())
    const isHistory = url.includes('/events')
    return Response.json(isHistory ? { items: events, next_seq: events.length } : session)
  })
  // The hook and the timeline sit in one component, as the hook has to run inside a render.
  const Task = () => {
    useCodeSessionLive(id)
    return <CodeTimeline session={session} onOpenReview={onOpenReview} />
  }
  return render(<Task />)
}

// The page is taken down before fetch is restored, so no mounted task can reach the real one.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * Completed unless the rest says otherwise: rest is spread last, so a test can still pass a failed
 * phase.
 */
const done = (seq: number, type: CodingEvent['type'], rest: Partial<CodingEvent> = {}) =>
  event(seq, type, { phase: 'completed', ...rest })
const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }))

test('work opens to its steps, and a step to what it did', async () => {
  const data = { command: 'npm test', exitCode: 2, aggregatedOutput: 'expected 1\n\n' }
  open(
    [
      done(1, 'user_message', { text: 'Mend it', data: { attachments: [{ name: 'a.png' }, {}] } }),
      done(2, 'command', { phase: 'failed', data }),
      done(3, 'file_change', {
        data: { changes: [{ path: 'src/a.ts', diff: '@@ -1 +1 @@\n-a\n+b' }] },
      }),
    ],
    { status: 'awaiting_approval' },
  )
  // Events arrive after the first render, so the test waits. The second attachment has no name and
  // must not break or show.
  await waitFor(() => screen.getByText('a.png'))
  await press('Edited 1 file and ran 1 command 1 failed')
  await press(/Ran npm test failed/)
  // Compares the whole block to pin the order: command, exit code, output. The blank lines that
  // end the output are gone.
  expect(screen.getByText(/Exit code 2/).closest('pre')?.textContent).toBe(
    '$ npm test\nExit code 2\nexpected 1',
  )
  await press(/Edited a.ts/)
  expect(screen.getByRole('table', { name: 'File diff' }).textContent).toContain('+b')
})

test('a turn that has ended shows its answer, and what it changed', async () => {
  // Each file adds one line and removes none, so seven of them make +7 −0, with five listed and 2
  // more counted.
  const file = (name: number) =>
    `diff --git a/${name} b/${name}\n+++ b/${name}\n@@ -0,0 +1 @@\n+x\n`
  const review = vi.fn()
  open(
    [
      done(1, 'user_message', { text: 'Go' }),
      done(2, 'command', { data: { command: 'ls' } }),
      done(3, 'diff', { text: [1, 2, 3, 4, 5, 6, 7].map(file).join('') }),
      done(4, 'agent_message', { text: 'It is done.' }),
    ],
    {},
    review,
  )
  await waitFor(() => screen.getByText('It is done.'))
  expect(screen.getByRole('group', { name: 'Changed files' }).textContent).toMatch(
    /^Edited 7 files\+7 −0.*2 more files$/,
  )
  await press('Review')
  expect(review).toHaveBeenCalledOnce()
  // Closed work isn't in the page at all, so the command can be found only after the fold is
  // pressed.
  expect(screen.queryByText('ls')).toBeNull()
  await press('Worked for 3s')
  screen.getByText('ls')
})

test('earlier items come when they are asked for', async () => {
  const { container } = open(
    Array.from({ length: 350 }, (_, seq) => done(seq + 1, 'user_message', { text: 'Hm' })),
  )
  // Of 350 messages 300 are drawn, so the button offers the 50 that are left. After the press
  // nothing is hidden and the button goes too.
  const more = await screen.findByText('Show 50 earlier items')
  expect(container.querySelectorAll('.user-turn')).toHaveLength(300)
  await userEvent.click(more)
  expect(container.querySelectorAll('.user-turn')).toHaveLength(350)
  expect(screen.queryByText(/earlier/)).toBeNull()
})

// Null stands for no words at the end. The two failures differ in run_status: a failed run can be
// brought back and stays silent here. In "FailedDetails" the title and the fold's label run
// together, as textContent puts no space between elements.
test.each<[string, object, RegExp | null]>([
  ['was stopped', { status: 'cancelled' }, /Stopped/],
  ['failed for good', { status: 'failed', last_error: 'Out of memory' }, /FailedDetails/],
  ['can be brought back', { status: 'failed', run_status: 'failed' }, null],
  ['is done', { status: 'completed' }, null],
  ['is being prepared', { status: 'running', run_status: 'queued' }, /Preparing the workspace/],
])('the end of the talk of a task that %s', async (_, fields, words) => {
  const { container } = open([done(1, 'user_message', { text: 'Go' })], fields)
  await waitFor(() => screen.getByText('Go'))
  // A missing state row and an empty one count the same.
  const end = container.querySelector('[data-kind="state"]')?.textContent ?? ''
  if (words) expect(end).toMatch(words)
  else expect(end).toBe('')
})

test('the server’s own words are in the page’s language, and the person’s stay', async () => {
  const tests = 'The tests did not pass, or did not run, after the last change.'
  await setLanguagePreference('de')
  // Registered before the task is opened, so English comes back for later tests even if this one
  // fails.
  onTestFinished(async () => {
    await setLanguagePreference('en')
  })
  // Both events carry the same text, and only the command tells them apart: the answer is the
  // person's and stays, the tests notice is the server's and is translated. One English copy must
  // therefore be left.
  open([
    done(1, 'session', { title: 'A or B?', text: tests, data: { command: 'answer' } }),
    done(2, 'session', { text: tests, data: { command: 'tests' } }),
  ])
  await screen.findByText(/^Die Tests sind nach der letzten Änderung nicht gelaufen/)
  expect(screen.getAllByText(tests)).toHaveLength(1)
})

test('lines of a patch are picked one by one, or from one to another', async () => {
  const patch = `@@ -1,0 +1,9 @@\n${Array.from({ length: 9 }, (_, at) => `+line ${at}`).join('\n')}`
  const onSelectionChange = vi.fn()
  const { rerender } = render(<DiffPatchView {...{ patch, onSelectionChange }} />)
  expect(onSelectionChange).toHaveBeenLastCalledWith(null)
  // One user for the whole test, so that Shift stays held from one click to the next.
  const user = userEvent.setup()
  const pick = async (line: number, label: string) => {
    await user.click(screen.getByRole('button', { name: `Select ${line}` }))
    expect(onSelectionChange.mock.lastCall?.[0]).toMatchObject({ label })
  }
  await pick(5, 'line 5')
  await user.keyboard('{Shift>}')
  // The first pick, 5, stays the fixed end while Shift is held: 9 gives 5–9, and 2 then gives 2–5
  // rather than 2–9.
  await pick(9, 'lines 5–9')
  await pick(2, 'lines 2–5')
  await user.keyboard('{/Shift}{ArrowDown}{Enter}')
  expect(onSelectionChange.mock.lastCall?.[0]).toMatchObject({ label: 'line 3' })
  // A new patch must drop the old choice, whose lines no longer exist.
  rerender(<DiffPatchView patch="@@ -1 +1 @@" onSelectionChange={onSelectionChange} />)
  expect(onSelectionChange).toHaveBeenLastCalledWith(null)
})
