import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../renderer/ui'
import '../../../renderer/lib/i18n/english'
import { readSession } from '../../../renderer/brisel/api/coding/records/session'
import { DiffPatchView } from '../../../renderer/brisel/code/session/diffs/DiffPatchView'
import { useCodeSessionLive } from '../../../renderer/brisel/code/session/live/use-code-session-live'
import { CodeTimeline } from '../../../renderer/brisel/code/session/view/CodeTimeline'
import { codeEvents } from '../tools/code-events'

const EVENTS = 20_000
const LINES = 5000

const history = JSON.stringify({ items: codeEvents(EVENTS), next_seq: EVENTS })

/** The server answers at once: what is left is the page's own work. */
window.fetch = async (input) => {
  const { pathname } = new URL(input instanceof Request ? input.url : input, location.href)
  if (pathname.endsWith('/stream')) return new Response(new ReadableStream())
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
    requestAnimationFrame(() => setTimeout(resolve))
  })

let opened = 0

/** From the press to the newest screen of a task that was not open before. */
async function openTask(): Promise<number> {
  opened += 1
  const root = createRoot(holder)
  const start = performance.now()
  root.render(<OpenTask id={`task-${opened}`} />)
  while (!holder.querySelector('.code-agent-message')) await painted()
  const ms = performance.now() - start
  root.unmount()
  return ms
}

/** The page's thread is held until the first screen of a patch is there. */
function openPatch(): number {
  const patch = `@@ -1,${LINES} +1,${LINES} @@\n${'-const old = 1\n+const next = 2\n'.repeat(LINES / 2)}`
  const root = createRoot(holder)
  const start = performance.now()
  flushSync(() => root.render(<DiffPatchView patch={patch} onSelectionChange={() => undefined} />))
  const isDrawn = holder.getBoundingClientRect().height > 0
  const ms = performance.now() - start
  root.unmount()
  return isDrawn ? ms : Infinity
}

Object.assign(window, { openTask, openPatch })
