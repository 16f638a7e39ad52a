/** What somebody on a call can make the App do, besides giving the agent work. */
import { textOf } from '../../../../shared/json'
import { pause } from '../../../lib/pause'
import { searchBrisel } from '../../api/search'
import { projectNameMatches } from '../../lib/project-names'
import type { ProjectRecord } from '../../lib/projects'
import {
  readVoicePreference,
  updateVoicePreference,
  voiceLabel,
  VOICES,
} from '../../lib/settings/voice-preference'
import { latestBrowserSessionId } from '../../lib/turn/browser-steps'
import type { TaskRecord } from '../../lib/turn/types'
import { searchTasksForCall, type FoundTask } from '../../lib/voice/task-search'
import { taskLine, taskStepSummary } from '../../lib/voice/told-tasks'
import { moveTask } from '../actions/move-task'
import { createProjectAndSelect } from '../actions/projects'
import { showBrowserOf } from '../browser/task-browser'
import { refreshSettledConversation } from '../data/history'
import { reloadProjects } from '../data/projects'
import { reloadTasks } from '../data/refresh'
import { openProject, selectTask } from '../navigation'
import { stopTask } from '../settle/stop'
import { projects } from '../store/projects'
import { findTask, tasks } from '../store/tasks'
import { currentIdOf, isRunning } from '../store/work'
import type { CallWorkTracker } from './call-work'
import type { CallTools } from './operator'
import { tellTask } from './screen-text'

const STOPPING_MS = 4000
const VOICE_CHANGE_MS = 300

export function taskById(id: unknown): TaskRecord {
  const given = textOf(id)
  const task = findTask(currentIdOf(given))
  if (!task) throw new Error(`There is no task with the id ${given}.`)
  return task
}

export const nameOfTask = ({ title }: Pick<TaskRecord, 'title'>): string =>
  `"${title || 'Untitled'}"`

const projectCalled = (name: string): ProjectRecord | undefined =>
  projects.get().find((project) => projectNameMatches(project, name))

export function projectByName(name: string): ProjectRecord {
  const project = projectCalled(name)
  if (!project) throw new Error(`There is no project called "${name}".`)
  return project
}

/** @param hangUp answers whether there is a call to end */
export function appTools(work: CallWorkTracker, hangUp: () => boolean): CallTools {
  /** What was found in this call can be opened, whether the list has it or not. */
  const found = new Map<string, FoundTask>()
  return {
    async create_project({ name }) {
      const wanted = textOf(name)
      const known = projectCalled(wanted)
      if (known) return `The project "${known.name}" already exists.`
      const made = await createProjectAndSelect({ name: wanted, isInline: true })
      return `Created the project "${made.name || wanted}".`
    },
    async move_task({ task_id: id, project: given }) {
      const task = taskById(id)
      const wanted = textOf(given)
      const known = projectCalled(wanted)
      try {
        await moveTask(task, known?.name ?? wanted, { isNew: !known })
      } finally {
        await Promise.allSettled([reloadTasks(), reloadProjects()])
      }
      return known
        ? `Moved ${nameOfTask(task)} to "${known.name}".`
        : `Moved ${nameOfTask(task)} to a new project, "${wanted}".`
    },
    open_task({ task_id: id }) {
      const task = found.get(textOf(id)) ?? taskById(id)
      selectTask(task.id)
      return `Opened ${nameOfTask(task)}.`
    },
    async search_tasks({ query }) {
      const wanted = textOf(query)
      const { results: hits } = await searchBrisel(wanted).catch(() => ({ results: [] }))
      const results = searchTasksForCall(wanted, tasks.get().map(tellTask), hits)
      for (const task of results) found.set(task.id, task)
      return results.length > 0
        ? [`Tasks matching "${wanted}", best first:`, ...results.map(taskLine)].join('\n')
        : `No task matches "${wanted}". Ask the user to say it another way, or which project it is in.`
    },
    open_project({ project: name }) {
      const project = projectByName(textOf(name))
      openProject(project)
      return `Opened the project "${project.name}".`
    },
    async task_steps({ task_id: id }) {
      const task = taskById(id)
      if (task.messages.length === 0) await refreshSettledConversation(task.id)
      return taskStepSummary(taskById(id))
    },
    async stop_task({ task_id: id }) {
      const task = taskById(id)
      if (!isRunning(task.id)) return `${nameOfTask(task)} isn't running.`
      await stopTask({ taskId: task.id })
      const ended = Promise.all(work.inTask(task.id).map(({ done }) => done))
      await Promise.race([ended, pause(STOPPING_MS)])
      return `Stopped ${nameOfTask(task)}.`
    },
    show_browser({ task_id: id }) {
      const task = taskById(id)
      const sessionId = latestBrowserSessionId(task.messages)
      if (!sessionId) return `${nameOfTask(task)} hasn't used the browser.`
      showBrowserOf(task.id, sessionId)
      return `Showing the browser from ${nameOfTask(task)}.`
    },
    change_voice({ voice: given }) {
      const wanted = textOf(given)
      if (!VOICES.some(({ id }) => id === wanted)) return `There is no voice called ${wanted}.`
      const label = voiceLabel(wanted)
      if (readVoicePreference().voice === wanted) return `Already speaking as ${label}.`
      setTimeout(() => updateVoicePreference({ voice: wanted }), VOICE_CHANGE_MS)
      return `Switching to ${label}; the call reconnects in that voice.`
    },
    hang_up: () =>
      hangUp()
        ? 'Hanging up once your answer is said: say only a brief goodbye, or nothing.'
        : 'There is no call to hang up.',
  }
}
