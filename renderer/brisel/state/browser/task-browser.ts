/** The browser of the task that is shown: what opens it, and what the chat can do with it. */
import { endAll } from '../../../lib/end-all'
import { haveSameFields } from '../../../lib/same-fields'
import { host } from '../../../platform/host'
import {
  getBrowserStepsPolicy,
  subscribeBrowserStepsPolicy,
} from '../../lib/settings/browser-steps'
import { lastBrowserSessionId, latestBrowserSessionId } from '../../lib/turn/browser-steps'
import { openQuestion } from '../../lib/turn/open-question'
import type { TaskRecord } from '../../lib/turn/types'
import { selectTask } from '../navigation'
import { stopTask, untilNamed } from '../settle/stop'
import { focusComposer } from '../store/composer'
import { agentLabel } from '../store/server'
import { selection } from '../store/selection'
import { shownTask } from '../store/shown-conversation'
import { tasks } from '../store/tasks'
import { workOf } from '../store/work'
import { browserHolders, browserStates, continueTask, watchBrowserStates } from './control'
import { browserControls, type BrowserControls } from './controls'
import { browserOffered } from './offer'
import { openBrowser } from './open'
import { beginOpening, placeBrowser, shownBrowser, takeBrowserAway } from './pane'

const taskOnScreen = (): TaskRecord | undefined =>
  selection.get().route === 'task' ? shownTask() : undefined

const isOnFor = (task: TaskRecord): boolean => browserOffered.get() && task.browserOff !== true

const liveStepsOf = ({ messages }: TaskRecord) => {
  const last = messages.at(-1)
  return last?.role === '_streaming' ? (last.steps ?? []) : []
}

// --- By the person --------------------------------------------------------------------------

/** Shows the browser of the screen, and opens one where there is none. */
export async function showBrowser(): Promise<void> {
  const task = taskOnScreen()
  if (!task) return (await import('./home-browser')).openHomeBrowser(null)
  const isOn = isOnFor(task)
  const known = latestBrowserSessionId(task.messages)
  if (known && (isOn || known === lastBrowserSessionId(liveStepsOf(task)))) {
    beginOpening()
    placeBrowser({ sessionId: known, taskId: task.id })
  } else if (isOn) await openForTask(task.id, null).catch(() => showNone(task.id))
  else showNone(task.id)
}

const showNone = (taskId: string): void => placeBrowser({ sessionId: null, taskId })

/** @throws an error whose message is fit to show */
export async function openForTask(taskId: string, url: string | null): Promise<void> {
  const isLatest = beginOpening()
  const work = workOf(taskId)
  // The agent knows the browser by the task's lasting id.
  await untilNamed(work)
  const sessionId = await openBrowser(work.id, url)
  if (isLatest()) placeBrowser({ sessionId, taskId: work.id, isBlank: url === null })
}

/** Leads to another task and its browser. */
export function showBrowserOf(taskId: string, sessionId: string): void {
  selectTask(taskId)
  placeBrowser({ sessionId, taskId })
}

/** The person has seen enough: it doesn't come back for the same reason. */
export function closeBrowser(): void {
  const task = taskOnScreen()
  if (task) for (const { key } of reasonsToShow(task)) dismissed.add(key)
  takeBrowserAway()
}

// --- By the agent ---------------------------------------------------------------------------

const dismissed = new Set<string>()

interface Reason {
  readonly key: string
  readonly sessionId: string
}

/** A page stands still, or a file waits, until the person has answered. Only the browser shows that. */
function whatPageAsks({ messages }: TaskRecord): Reason | null {
  const sessionId = latestBrowserSessionId(messages)
  const state = browserStates.get().get(sessionId ?? '')
  if (!sessionId || !state?.open) return null
  const { login, dialog, downloads } = state
  const file = downloads.findLast((download) => download.state === 'waiting')
  const asks = login ?? dialog ?? file
  return asks ? { key: `${sessionId} ${JSON.stringify(asks)}`, sessionId } : null
}

/** The agent browses, or needs the person there, as the settings say. */
function whatAgentDoes(task: TaskRecord): Reason | null {
  const steps = liveStepsOf(task)
  const sessionId = lastBrowserSessionId(steps)
  if (!sessionId) return null
  const key = `${sessionId} ${workOf(task.id).generation}`
  if (!getBrowserStepsPolicy().onlyWhenNeeded) return { key, sessionId }
  const question = openQuestion(steps)?.data.question_id
  return question?.startsWith('browser:') ? { key: `${key} ${question}`, sessionId } : null
}

const reasonsToShow = (task: TaskRecord): readonly Reason[] =>
  isOnFor(task) ? [whatAgentDoes(task), whatPageAsks(task)].filter((reason) => reason !== null) : []

function follow(): void {
  const task = taskOnScreen()
  setControls(task ? controlsOf(task) : null)
  if (!task) return
  const reasons = reasonsToShow(task)
  const reason = reasons.find(({ key }) => !dismissed.has(key))
  const shown = shownBrowser.get()
  const live = lastBrowserSessionId(liveStepsOf(task))
  // The person asked for a search in the empty one.
  if (live && shown?.sessionId === null) placeBrowser({ sessionId: live, taskId: task.id })
  else if (reason && !shown) {
    const { sessionId } = reason
    const isCalled = getBrowserStepsPolicy().onlyWhenNeeded || whatAgentDoes(task) === null
    placeBrowser({ sessionId, taskId: task.id, isCalled })
  } else if (reasons.length === 0 && shown?.isCalled && !isHeldByPerson(shown.sessionId)) {
    const isPersonThere = document.activeElement?.closest('.browser')
    takeBrowserAway()
    // What comes next stands in the chat: the answer, or another question.
    if (isPersonThere) focusComposer()
  }
}

const isHeldByPerson = (sessionId: string | null): boolean =>
  browserHolders.get().get(sessionId ?? '')?.holder === 'human'

function taskOf(sessionId: string): string | null {
  const shown = shownBrowser.get()
  if (shown?.sessionId === sessionId) return shown.taskId
  const task = taskOnScreen()
  return task && latestBrowserSessionId(task.messages) === sessionId ? task.id : null
}

// --- For the chat ---------------------------------------------------------------------------

const actions = {
  openBrowser: () => void showBrowser(),
  continueTask: () => void continueTask(taskOnScreen()?.id ?? ''),
  stopTask: () => void stopTask({ taskId: taskOnScreen()?.id ?? null }),
}

function controlsOf(task: TaskRecord): BrowserControls | null {
  const shown = shownBrowser.get()
  const sessionId =
    latestBrowserSessionId(task.messages) ?? (shown?.taskId === task.id ? shown.sessionId : null)
  if (!sessionId && !isOnFor(task)) return null
  return {
    ...actions,
    sessionId,
    isYours: isHeldByPerson(sessionId),
    paneShown: shown !== null,
    agentLabel: agentLabel.get(),
  }
}

function setControls(next: BrowserControls | null): void {
  const before = browserControls.get()
  if (!before || !next || !haveSameFields(before, next)) browserControls.set(next)
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchTaskBrowser(): () => void {
  if (!host.isWeb && !host.supportsInAppBrowser) return () => {}
  follow()
  const sources = [
    tasks,
    selection,
    shownBrowser,
    browserOffered,
    browserStates,
    browserHolders,
    agentLabel,
  ]
  return endAll([
    watchBrowserStates(taskOf),
    subscribeBrowserStepsPolicy(follow),
    ...sources.map((source) => source.subscribe(follow)),
  ])
}
