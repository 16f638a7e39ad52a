/*
 * Puts functions on the window that draw parts of the code screens and answer with the time it
 * took, for a benchmark that calls them by name. Requests are answered from data made while the
 * page loads, so neither a server nor the making of the data is in the figures. Each function that
 * draws here mounts a fresh root in the same holder and unmounts it before it answers, so they
 * must run one after another.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../renderer/ui'
import '../../../renderer/lib/i18n/english'
import { readDiffFile } from '../../../renderer/brisel/api/coding/records/review'
import { readSession } from '../../../renderer/brisel/api/coding/records/session'
import { ChangesTab } from '../../../renderer/brisel/code/review/changes/ChangesTab'
import { DiffPatchView } from '../../../renderer/brisel/code/session/diffs/DiffPatchView'
import { useCodeSessionLive } from '../../../renderer/brisel/code/session/live/use-code-session-live'
import { CodeTimeline } from '../../../renderer/brisel/code/session/view/CodeTimeline'
import { codeEvents } from '../tools/code-events'
import { comeBack, earlierOutput, printMuch } from './terminal'

const EVENTS = 20_000
const LINES = 5000

/**
 * Turned into text once, in advance, so openTask pays for reading the history but not for making
 * it.
 */
const history = JSON.stringify({ items: codeEvents(EVENTS), next_seq: EVENTS })

/** The server answers at once: what is left is the page's own work. */
window.fetch = async (input) => {
  const { pathname } = new URL(input instanceof Request ? input.url : input, location.href)
  // A stream without a source neither gives anything nor ends, so the live connection stays open
  // and silent.
  if (pathname.endsWith('/stream')) return new Response(new ReadableStream())
  if (pathname.endsWith('/terminals/terminal')) return new Response(earlierOutput)
  return new Response(pathname.endsWith('/events') ? history : JSON.stringify({ id: 'task' }))
}

function OpenTask({ id }: { readonly id: string }) {
  useCodeSessionLive(id)
  return <CodeTimeline session={readSession({ id, status: 'completed' })} />
}

const holder = document.body.appendChild(document.createElement('main'))
holder.style.cssText = 'height: 100vh; display: flex; flex-direction: column'

const painted = (): Promise<unknown> =>
  new Promise((resolve) => {
    // The frame callback runs before the picture is drawn, and the timer set in it lets the page
    // go on to draw before the next look.
    requestAnimationFrame(() => setTimeout(resolve))
  })

let opened = 0

/** From the press to the newest screen of a task that was not open before. */
async function openTask(): Promise<number> {
  // Each run gets an id of its own, "task-1" and then "task-2", so nothing kept for an earlier
  // task can make the opening look quicker.
  opened += 1
  const root = createRoot(holder)
  const start = performance.now()
  root.render(<OpenTask id={`task-${opened}`} />)
  while (!holder.querySelector('.code-agent-message')) await painted()
  const ms = performance.now() - start
  root.unmount()
  return ms
}

const patchOf = (lines: number): string =>
  `@@ -1,${lines} +1,${lines} @@\n${'-const old = 1\n+const next = 2\n'.repeat(lines / 2)}`

/**
 * Each patch has 200 removed and 200 added lines. They are read here once, so review times the
 * drawing alone.
 */
const CHANGED = Array.from({ length: 300 }, (_, at) =>
  readDiffFile({ path: `src/part-${at}.ts`, status: 'M', unstaged: true, patch: patchOf(400) }),
)

/** From the press to what is there, for all changed files of a task and for one more of them. */
async function review(): Promise<{ readonly list: number; readonly file: number }> {
  const root = createRoot(holder)
  const start = performance.now()
  root.render(<ChangesTab session={readSession({ id: 'task' })} files={CHANGED} />)
  while (holder.querySelectorAll('.review-file').length < CHANGED.length) await painted()
  const list = performance.now() - start
  const pressed = performance.now()
  // Opens the second file. The wait below for two patches counts on one that is open already.
  holder.querySelectorAll<HTMLElement>('.review-file > summary')[1]?.click()
  while (holder.querySelectorAll('.patch').length < 2) await painted()
  const file = performance.now() - pressed
  root.unmount()
  return { list, file }
}

/** The page's thread is held until the first screen of a patch is there. */
function openPatch(): number {
  const patch = patchOf(LINES)
  const root = createRoot(holder)
  const start = performance.now()
  // Without flushSync, render would only plan the work and the clock would stop too early.
  flushSync(() => root.render(<DiffPatchView patch={patch} onSelectionChange={() => undefined} />))
  // Asking for the height forces the layout, so this has to stay ahead of the second clock
  // reading. A holder without height counts as not drawn, and Infinity is beyond any limit.
  const isDrawn = holder.getBoundingClientRect().height > 0
  const ms = performance.now() - start
  root.unmount()
  return isDrawn ? ms : Infinity
}

Object.assign(window, { openTask, review, printMuch, comeBack, openPatch })
