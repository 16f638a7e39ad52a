/*
 * Lets a person open, name, start, type into and watch the shells of a task. Handlers for a single
 * terminal look it up through the task first, act on it, and mostly answer with its record,
 * snapshot or standing. Starting has the most logic: it checks the folder, gives a project run the
 * first chance, and otherwise launches a shell. A terminal can be read as a snapshot or followed
 * as a stream, both from a cursor taken from the call.
 */
import type { Coding } from '../../coding/coding'
import { Refusal } from '../../workbench/refusal'
import type { Task } from '../../workbench/store/task-store'
import { environmentForPerson, shellFor } from '../../coding/terminals/shells'
import { isFolder } from '../../../node/files'
import { asText, type JsonRecord, trimmed } from '../../../shared/json'
import { cursorIn, items, taskRoute, taskStream } from './coding-route'

const LONGEST_LABEL = 48

/** Shells in the folder of a task. */
export const terminalRoutes = (coding: Coding) => {
  const { terminals, computer } = coding
  // The task's id goes along with the terminal's, so a lookup always says which task is asking.
  const terminalOf = (task: Task, { terminal }: { readonly terminal: string }) =>
    terminals.get(task.id, terminal)
  return [
    taskRoute(coding, 'GET /terminals', (task) =>
      items(terminals.of(task.id).map((terminal) => terminal.record())),
    ),

    taskRoute(coding, 'POST /terminals', (task, { body }) =>
      terminals.add(task.id, labelIn(body)).record(),
    ),

    taskRoute(coding, 'PATCH /terminals/{terminal}', (task, { params, body }) => {
      const label = labelIn(body)
      // The label is trimmed by now, so a name of only spaces is refused too, before the terminal
      // is looked up. Adding a terminal has no such check and passes an empty label on.
      if (label === '') throw new Refusal(400, 'A terminal needs a name.')
      const terminal = terminalOf(task, params)
      terminal.rename(label)
      return terminal.record()
    }),

    taskRoute(coding, 'DELETE /terminals/{terminal}', async (task, { params }) => {
      await terminals.remove(task.id, terminalOf(task, params).id)
    }),

    taskRoute(coding, 'GET /terminals/{terminal}', (task, call) =>
      terminalOf(task, call.params).snapshot(cursorIn(call)),
    ),

    taskRoute(coding, 'POST /terminals/{terminal}/start', async (task, { params, body }) => {
      const terminal = terminalOf(task, params)
      const session = task.session()
      const { workspace_path: cwd } = session
      // An empty path is caught before the disk is asked. The check comes first because a process
      // cannot start in a folder that does not exist.
      if (cwd === '' || !(await isFolder(cwd))) {
        throw new Refusal(409, 'The folder of this task is not there.')
      }
      const size = sizeIn(body)
      // A true result means that the project run has taken the terminal, so no shell may be
      // started on top of it.
      if (!(await coding.projectRuns.restart(task, terminal, size))) {
        const shell = shellFor(asText(body.shell), computer.shells)
        // The later spread wins: a variable set for the session replaces the person's own of the
        // same name.
        const env = { ...environmentForPerson(), ...coding.variablesFor(session) }
        terminal.start({ argv: [shell], cwd, env }, size)
      }
      // Cursor 0 asks for the snapshot from the beginning, whatever the page had read before.
      return terminal.snapshot(0)
    }),

    taskRoute(coding, 'POST /terminals/{terminal}/input', (task, { params, body }) => {
      const terminal = terminalOf(task, params)
      // Each call is decoded by itself, so a character of several bytes has to arrive whole in one
      // call.
      terminal.write(Buffer.from(asText(body.data_base64), 'base64').toString('utf8'))
      return terminal.standing()
    }),

    taskRoute(coding, 'POST /terminals/{terminal}/resize', (task, { params, body }) => {
      const terminal = terminalOf(task, params)
      terminal.resize(sizeIn(body))
      return terminal.standing()
    }),

    taskRoute(coding, 'POST /terminals/{terminal}/stop', async (task, { params }) => {
      const terminal = terminalOf(task, params)
      await terminal.stop()
      return terminal.standing()
    }),

    taskStream(coding, '/terminals/{terminal}/stream', (task, call) => {
      const terminal = terminalOf(task, call.params)
      return (channel) => terminal.follow(cursorIn(call), channel)
    }),
  ]
}

/**
 * Trimmed first, then cut: 60 characters become the first 48.
 */
const labelIn = ({ label }: JsonRecord) => trimmed(label).slice(0, LONGEST_LABEL)

/**
 * Gives a whole number from 1 to 1000. "80.9" becomes 80, 5000 becomes 1000 and -5 becomes 1.
 * Zero, a missing value and text that is no number take the other value.
 */
const within = (value: unknown, otherwise: number) =>
  Math.min(1000, Math.max(1, Math.trunc(Number(value)) || otherwise))

const sizeIn = ({ cols, rows }: JsonRecord) => ({ cols: within(cols, 100), rows: within(rows, 30) })
