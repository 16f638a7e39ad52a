import type { Call } from '../../../node/http/calls'
import { empty, json } from '../../../node/http/replies'
import type { Coding } from '../../coding/coding'
import { Refusal } from '../../workbench/refusal'
import type { Task } from '../../workbench/store/task-store'
import { environmentForPerson, shellFor } from '../../coding/terminals/shells'
import { isFolder } from '../../../node/files'
import { asText, type JsonRecord, trimmed } from '../../../shared/json'
import { cursorIn, items, taskRoute } from './coding-route'

const LONGEST_LABEL = 48

/** Shells in the folder of a task. */
export const terminalRoutes = (coding: Coding) => {
  const { terminals, computer } = coding
  const terminalOf = (task: Task, { params }: Call) => terminals.get(task.id, params.terminal ?? '')
  return [
    taskRoute(coding, 'GET /terminals', (task) =>
      items(terminals.of(task.id).map((terminal) => terminal.record())),
    ),

    taskRoute(coding, 'POST /terminals', async (task, call) =>
      json(terminals.add(task.id, labelIn(await call.json())).record()),
    ),

    taskRoute(coding, 'PATCH /terminals/{terminal}', async (task, call) => {
      const label = labelIn(await call.json())
      if (label === '') throw new Refusal(400, 'A terminal needs a name.')
      const terminal = terminalOf(task, call)
      terminal.rename(label)
      return json(terminal.record())
    }),

    taskRoute(coding, 'DELETE /terminals/{terminal}', async (task, call) => {
      await terminals.remove(task.id, terminalOf(task, call).id)
      return empty
    }),

    taskRoute(coding, 'GET /terminals/{terminal}', (task, call) =>
      json(terminalOf(task, call).snapshot(cursorIn(call))),
    ),

    taskRoute(coding, 'POST /terminals/{terminal}/start', async (task, call) => {
      const body = await call.json()
      const terminal = terminalOf(task, call)
      const session = task.session()
      const { workspace_path: cwd } = session
      if (cwd === '' || !(await isFolder(cwd))) {
        throw new Refusal(409, 'The folder of this task is not there.')
      }
      const size = sizeIn(body)
      if (!(await coding.projectRuns.restart(task, terminal, size))) {
        const shell = shellFor(asText(body.shell), computer.shells)
        const env = { ...environmentForPerson(), ...coding.variablesFor(session) }
        terminal.start({ argv: [shell], cwd, env }, size)
      }
      return json(terminal.snapshot(0))
    }),

    taskRoute(coding, 'POST /terminals/{terminal}/input', async (task, call) => {
      const terminal = terminalOf(task, call)
      terminal.write(
        Buffer.from(asText((await call.json()).data_base64), 'base64').toString('utf8'),
      )
      return json(terminal.standing())
    }),

    taskRoute(coding, 'POST /terminals/{terminal}/resize', async (task, call) => {
      const terminal = terminalOf(task, call)
      terminal.resize(sizeIn(await call.json()))
      return json(terminal.standing())
    }),

    taskRoute(coding, 'POST /terminals/{terminal}/stop', async (task, call) => {
      const terminal = terminalOf(task, call)
      await terminal.stop()
      return json(terminal.standing())
    }),

    taskRoute(coding, 'GET /terminals/{terminal}/stream', (task, call) => {
      const terminal = terminalOf(task, call)
      return { kind: 'events', open: (channel) => terminal.follow(cursorIn(call), channel) }
    }),
  ]
}

const labelIn = ({ label }: JsonRecord) => trimmed(label).slice(0, LONGEST_LABEL)

const within = (value: unknown, otherwise: number) =>
  Math.min(1000, Math.max(1, Math.trunc(Number(value)) || otherwise))

const sizeIn = ({ cols, rows }: JsonRecord) => ({ cols: within(cols, 100), rows: within(rows, 30) })
