/** What the person sees and what goes on, in words for who decides what the App does on a call. */
import { askDataPrompt } from '../../lib/voice/pending-asks'
import type { FoundTask } from '../../lib/voice/task-search'
import { taskLine } from '../../lib/voice/told-tasks'
import type { TaskRecord } from '../../lib/turn/types'
import { parseWebUrl } from '../../lib/web-url'
import { openArtifactTexts } from '../artifacts/on-screen'
import { besidePage } from '../store/beside-page'
import { workspace } from '../store/frame'
import { projects, selectedProject } from '../store/projects'
import { selection } from '../store/selection'
import { taskInView } from '../store/shown-conversation'
import { findTask, tasks } from '../store/tasks'
import { currentIdOf, isRunning } from '../store/work'
import { pendingIn } from './ask-announcer'
import type { CallWorkItem } from './call-work'
import { callTask } from './for-call'

/**
 * Tasks beyond this many are listed only while they run.
 */
const MOST_TASKS = 30

/**
 * A task without a project name is told as one of "general", so that a line about it has no empty
 * place.
 */
export const tellTask = ({ id, title, projectName }: TaskRecord): FoundTask => ({
  id,
  title,
  project: projectName || 'general',
  running: isRunning(id),
})

/**
 * The narrowest view wins: a task in view, then the selected project, and Home when there is
 * neither.
 */
function place(): string {
  const task = taskInView()
  if (task) {
    const { id, title, project } = tellTask(task)
    return `On screen: the task (id ${id}) "${title || 'Untitled'}" in project "${project}".`
  }
  // The selected project counts only while the projects route is open in this workspace; elsewhere
  // a selection that is still stored would be told as if it were on screen.
  const isProject = workspace.get() === 'brisel' && selection.get().route === 'projects'
  const project = isProject ? selectedProject.get() : null
  if (project) return `On screen: the project "${project.name}".`
  return 'On screen: Home. A request for work starts a new task.'
}

/**
 * Gives a list of one line or none, as the next two functions do in their way, so that the caller
 * can spread it without leaving a blank line.
 */
function homePage(): readonly string[] {
  const isHidden = workspace.get() === 'code' || selection.get().route === 'task'
  // Only the origin of this address reaches the text; its path and query stay out.
  const page = isHidden ? null : parseWebUrl(besidePage.get()?.url)
  return page
    ? [
        `The browser beside the page is open on a page from ${page.origin}; a new task from here opens it too.`,
      ]
    : []
}

function callTaskLine(): readonly string[] {
  const task = callTask()
  if (!task) return []
  const running = isRunning(task.id) ? ', running now' : ''
  return [
    `The task this call last gave Vekko work in (id ${task.id})${running}: "${task.title || 'Untitled'}".`,
  ]
}

function workLines(work: readonly CallWorkItem[]): readonly string[] {
  if (work.length === 0) return []
  return [
    "Vekko is working on the call's requests:",
    ...work.map(({ taskId, request }) => {
      // An empty taskId goes to findTask as it is, without currentIdOf. Where no task is found,
      // the request is still listed, as starting, so that nobody takes it for lost.
      const task = findTask(taskId && currentIdOf(taskId))
      return task
        ? `- in task ${task.id} ("${task.title || 'Untitled'}"): "${request}"`
        : `- "${request}" (starting)`
    }),
    'More work in one of those tasks queues behind it there. Work for a new task or another task starts at once, beside it.',
  ]
}

/**
 * Reads the stores afresh at each call, so the text holds for that moment only and has to be built
 * again for a later decision.
 */
export function screenContextText(work: readonly CallWorkItem[]): string {
  const all = tasks.get()
  // Looks at all tasks, not just the newest, so that a question waiting in an old one is still
  // told.
  const asking = all.map(({ id, title }) => ({ id, title, asks: pendingIn(id) }))
  const names = projects.get().map(({ name }) => `"${name}"`)
  // With 45 tasks of which the 33rd and the 40th run, the text lists the first 30 and then these
  // two under a heading of their own.
  const older = all.slice(MOST_TASKS).filter(({ id }) => isRunning(id))
  return [
    place(),
    ...homePage(),
    ...(workspace.get() === 'code' ? [] : openArtifactTexts()),
    ...askDataPrompt(asking),
    ...callTaskLine(),
    ...workLines(work),
    `Projects: ${names.join(', ') || 'none'}.`,
    'Recent tasks, newest first:',
    ...all.slice(0, MOST_TASKS).map((task) => taskLine(tellTask(task))),
    ...(older.length > 0 ? ['Also running, older:'] : []),
    ...older.map((task) => taskLine(tellTask(task))),
  ].join('\n')
}
