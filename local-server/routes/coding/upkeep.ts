/*
 * Looks after tasks between their turns: settings, copies, recovery, validation, project commands
 * and disk usage. Forking and validating first make sure that the task is at rest, and settings
 * are refused while a turn is active. Recovery takes two calls that share one decision: the first
 * tells the page which way is open, the second works it out again and acts on it. Most handlers
 * that alter a task answer with its session record.
 */
import { platform } from 'node:os'
import { isText, type JsonRecord, textOrNull, textsOf } from '../../../shared/json'
import { isFolder } from '../../../node/files'
import type { Coding } from '../../coding/coding'
import { forkTask } from '../../coding/fork'
import { hasFolders } from '../../workbench/git/prepare'
import { runPhase } from '../../coding/project-commands'
import { commandsOf, resourcesOf } from '../../coding/projects'
import { isActive, PERMISSION_LEVELS } from '../../workbench/records'
import type { Session } from '../../workbench/records'
import { Refusal } from '../../workbench/refusal'
import { atRest } from '../../coding/review'
import type { Task } from '../../workbench/store/task-store'
import { codingRoute, items, taskRoute } from './coding-route'
import { thisComputer } from './computers'
import { answerWith } from './session-record'

/** Changing, copying, checking and reopening tasks. */
export const upkeepRoutes = (coding: Coding) => {
  const answer = answerWith(coding)
  return [
    taskRoute(coding, 'PATCH ', (task, { body }) => {
      // Settings count for the turns to come, so they may not change under a running one.
      if (isActive(task.session())) {
        throw new Refusal(409, 'Wait for the current turn to end before changing these settings.')
      }
      task.change(settingsIn(body))
      return answer(task)
    }),

    taskRoute(coding, 'POST /fork', async (task) => {
      // The result is not used: the check can only stop the handler by throwing, so it has to come
      // before the fork.
      atRest(task)
      return answer(await forkTask(task, coding))
    }),

    taskRoute(coding, 'GET /recovery-options', async (task) => {
      const mode = await reopening(task)
      // No way to reopen is a normal answer here, an empty list. Only the attempt to recover turns
      // it into a refusal.
      if (!mode) return { options: [] }
      // True for "restore", which keeps the working copy as it is, and false for "recreate", which
      // makes a new one.
      const preserves_workspace_changes = mode === 'restore'
      const about = { mode, preserves_workspace_changes, detail: DETAILS[mode] }
      return { options: [{ ...about, computer: thisComputer(coding), recommended: true }] }
    }),

    taskRoute(coding, 'POST /recover', async (task, { body }) => {
      // Worked out anew and not taken from the request, since folders can vanish after the options
      // were shown.
      const mode = await reopening(task)
      if (!mode)
        throw new Refusal(409, 'The folder that this task came from is not there any more.')
      // A fresh copy lacks the changes of the old one, so the person has to agree. Only a real
      // true counts, not the text "true".
      if (mode === 'recreate' && body.allow_recreate !== true) {
        throw new Refusal(
          409,
          'The working copy of this task is gone. It can begin with a fresh one.',
        )
      }
      // A task that is already active is left alone and simply answered with.
      if (!isActive(task.session())) await coding.work.reopen(task)
      return answer(task)
    }),

    taskRoute(coding, 'GET /platform', () => PLATFORM),
    taskRoute(coding, 'POST /windows-sandbox/setup', () => ({ ...PLATFORM, setup_started: false })),

    codingRoute('GET /coding/workspace-usage', ({ query }) => {
      // The ids of all tasks go along even when the query names a single session.
      const ids = coding.tasks.all().map(({ id }) => id)
      return coding.usage.read(ids, query.get('session_id'))
    }),

    taskRoute(coding, 'POST /validate', async (task) => {
      atRest(task)
      return items(await runPhase(task, 'validate', coding.variablesFor(task.session()), NEVER))
    }),

    taskRoute(coding, 'POST /project-commands/refresh', (task) => {
      const { project_id: id, resource_ids: wanted } = task.session()
      // Has to come before the project is looked up, which needs an id.
      if (id === null) throw new Refusal(409, 'This task belongs to no project.')
      const resources = resourcesOf(coding.projects.get(id))
      // Only commands from the resources that this task was given count, not those of the whole
      // project.
      const commands = commandsOf(resources.filter((one) => wanted.includes(one.id)))
      // Replaces the task's stored list as a whole, so commands that the project has dropped
      // disappear here too.
      task.change({ project_commands: commands })
      const countOf = (phase: string) => commands.filter((one) => one.phase === phase).length
      return { validate_count: countOf('validate'), run_count: countOf('run') }
    }),
  ]
}

/** Commands run as the person does, on every system: there is no sandbox that could be set up. */
const PLATFORM = { platform: platform(), windows_sandbox: 'unavailable' } as const

/**
 * Nobody keeps the controller, so this signal cannot be aborted: a validation started here runs to
 * its end.
 */
const NEVER = new AbortController().signal

const DETAILS = {
  restore: 'Goes on with the working copy as it was left.',
  recreate: 'Makes a new working copy from the repository.',
} as const

/**
 * Decides how a task can go on. If its folders are there, they are used again and the sources are
 * not looked at. If not, every source folder must exist for a new copy: with two workspaces and
 * one source missing, the result is null.
 */
async function reopening(task: Task): Promise<'restore' | 'recreate' | null> {
  const session = task.session()
  if (await hasFolders(session)) return 'restore'
  const sources = await Promise.all(
    session.workspaces.map((folder) => isFolder(folder.source_path)),
  )
  // A task without workspaces passes as well, since every is true for an empty list.
  return sources.every(Boolean) ? 'recreate' : null
}

/** What a person may set for the turns to come. What is none of it is left as it is. */
function settingsIn(body: JsonRecord): Partial<Session> {
  // An unknown level becomes undefined, and spreading that adds no key, so the task keeps the
  // level it has.
  const level = PERMISSION_LEVELS.find((one) => one === body.permission_mode)
  // Only real booleans are taken over. The text "true" is ignored, as if the key were missing.
  const flags = ['network_access', 'web_search', 'writes_allowed'] as const
  // These are taken only as text, so null does not clear them. The reasoning effort is handled
  // apart because it may become null.
  const words = ['model', 'service_tier', 'personality'] as const
  return {
    ...Object.fromEntries(
      flags.flatMap((name) => (typeof body[name] === 'boolean' ? [[name, body[name]]] : [])),
    ),
    ...Object.fromEntries(
      words.flatMap((name) => (isText(body[name]) ? [[name, body[name]]] : [])),
    ),
    ...(level && { permission_mode: level }),
    ...(body.reasoning_effort !== undefined && {
      reasoning_effort: textOrNull(body.reasoning_effort),
    }),
    ...(Array.isArray(body.additional_dirs) && { additional_dirs: textsOf(body.additional_dirs) }),
  }
}
