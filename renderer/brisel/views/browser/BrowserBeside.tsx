/*
 * Picks the browser that stands beside the screen and tells it where addresses and messages go.
 * The store says which one is shown; without a session it is the blank panel, otherwise the view
 * of the app or the viewer for hosted browsers, depending on the host. The actions follow the
 * task, or the home screen where there is none.
 */
import { useEffect } from 'react'
import { createPart } from '../../../lib/part'
import { useSelected, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { sendHere } from '../../state/actions/chat'
import { browserStates } from '../../state/browser/control'
import {
  hearHomePage,
  openHomeBrowser,
  startTaskFromBrowser,
} from '../../state/browser/home-browser'
import { browserOffered } from '../../state/browser/offer'
import { shownBrowser, type ShownBrowser } from '../../state/browser/pane'
import { openForTask } from '../../state/browser/task-browser'
import { listedTasks } from '../../state/store/tasks'
import { useRunning } from '../../state/store/work'
import { BlankBrowserPanel } from './BlankBrowserPanel'
import { InAppBrowserPanel } from './InAppBrowserPanel'
import type { BlankActions } from './use-blank-input'

/** For pages whose browsers run at the hosted service. */
const BrowserViewer = createPart(async () => (await import('./viewer/BrowserViewer')).BrowserViewer)

/** The browser beside a task, or beside a screen on which tasks begin. */
export function BrowserBeside() {
  const shown = useStore(shownBrowser)
  // The key mounts a new panel when the session changes, so that typed text and other local state
  // do not pass from one session to the next.
  return shown && <Shown key={shown.sessionId} {...shown} />
}

function useActions(taskId: string | null): BlankActions {
  // Stands before the early return because hooks have to run in the same order on each render;
  // without a task it asks about an empty id.
  const isRunning = useRunning()(taskId ?? '')
  if (taskId === null) return { open: openHomeBrowser, send: startTaskFromBrowser }
  return {
    isRunning,
    open: (url) => openForTask(taskId, url),
    send: (text) => void sendHere(text, [], { skipPendingAnswer: true }),
  }
}

function Shown({ sessionId, taskId, isBlank = false }: ShownBrowser) {
  // Off only where the listed task says so with `true`. Without a task, or with one that isn't in
  // the list, the offer alone decides.
  const isOff = useSelected(listedTasks, (tasks) =>
    tasks.some(({ id, browserOff }) => id === taskId && browserOff === true),
  )
  const isOn = useStore(browserOffered) && !isOff
  const actions = useActions(taskId)
  const taskKey = taskId ?? ''
  if (sessionId === null) return <BlankBrowserPanel {...{ taskKey, actions, isOn }} />
  return (
    <>
      {taskId === null && host.supportsInAppBrowser && <HomePage sessionId={sessionId} />}
      {host.supportsInAppBrowser ? (
        <InAppBrowserPanel {...{ sessionId, taskKey, actions }} startsBlank={isBlank} />
      ) : (
        <BrowserViewer
          {...{ sessionId, taskId, actions }}
          startsBlank={isBlank}
          onPage={taskId === null ? hearHomePage : null}
        />
      )}
    </>
  )
}

/** The next task begins with the page that is open here. */
function HomePage({ sessionId }: { readonly sessionId: string }) {
  // Follows the address alone, so other changes to the browser's state tell nothing anew. Until
  // the session has a state, an empty address is told. The hosted viewer gets `hearHomePage` as
  // `onPage` instead.
  const url = useSelected(browserStates, (states) => states.get(sessionId)?.url ?? '')
  useEffect(() => hearHomePage(url), [url])
  return null
}
