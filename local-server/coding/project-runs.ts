import { once } from 'node:events'
import { connect } from 'node:net'
import type { Preview } from '../../shared/answers/coding/review'
import { oneAtATime } from '../../shared/queues'
import { findProgram } from '../../node/find-program'
import { folderFor } from './project-commands'
import type { CodeProjects } from './projects'
import type { ProjectCommand, Session } from '../workbench/records'
import { Refusal } from '../workbench/refusal'
import type { Task } from '../workbench/store/task-store'
import { portsFor, withVariables } from './task-environment'
import { environmentForPerson } from './terminals/shells'
import type { Size, Terminal } from './terminals/terminal'
import type { Terminals } from './terminals/terminals'

/** Programs of a project that run until somebody stops them, such as the server of its own page. */
export interface ProjectRuns {
  /** In a terminal of its own. A second start of the same command takes the place of the first. */
  readonly start: (task: Task, command: ProjectCommand) => Promise<Terminal>
  /** Starts again what ran in a terminal. Answers whether that was a command of the project. */
  readonly restart: (task: Task, terminal: Terminal, size: Size) => Promise<boolean>
  /** Where the page is that a task's programs serve, or whether one may still come. */
  readonly preview: (session: Session) => Promise<Preview>
}

interface Run {
  readonly terminal: Terminal
  readonly command: ProjectCommand
  readonly since: number
}

/** Whoever has not begun to listen by then will not. */
const PENDING_MS = 60_000
const SIZE: Size = { cols: 100, rows: 30 }

const isSame = (one: ProjectCommand, other: ProjectCommand) =>
  one.resource_id === other.resource_id && one.id === other.id

export function openProjectRuns(
  projects: CodeProjects,
  terminals: Terminals,
  variablesFor: (session: Session) => Readonly<Record<string, string>>,
): ProjectRuns {
  const runs = new Map<string, readonly Run[]>()
  const inTurn = oneAtATime()
  const isBusy = (taskId: string) => terminals.of(taskId).some((one) => one.isRunning())
  /** People close terminals, too. */
  const runsOf = (taskId: string) =>
    (runs.get(taskId) ?? []).filter(({ terminal }) => terminals.of(taskId).includes(terminal))

  const runOf = (taskId: string, command: ProjectCommand) =>
    runsOf(taskId).find((run) => isSame(run.command, command))

  async function start(task: Task, command: ProjectCommand, size = SIZE) {
    const [program = '', ...args] = command.argv
    const cwd = folderFor(task.session(), command)
    const path = findProgram(program, cwd)
    if (path === undefined) throw new Refusal(409, `“${program}” is not installed here.`)
    await runOf(task.id, command)?.terminal.stop()

    const { ports, project_id: id } = task.session()
    const project = projects.find(id)
    if (project) {
      const fresh = await portsFor(project)
      // The task may be weeks old: its ports can be somebody else's by now, and the project name more.
      const isTaken = !isBusy(task.id) && (await firstOpen(ports)) !== null
      task.keep({ ports: isTaken ? fresh : { ...fresh, ...ports } })
    }
    const session = task.session()
    const variables = variablesFor(session)
    const env = { ...environmentForPerson(), ...variables }
    // Whoever sees a terminal in which nothing has run yet starts a shell there.
    const known = runOf(task.id, command)
    const terminal = known?.terminal ?? terminals.add(task.id, command.argv.join(' '))
    terminal.start({ argv: [path, ...withVariables(args, variables)], cwd, env }, size)
    const others = runsOf(task.id).filter((run) => run !== known)
    runs.set(task.id, [...others, { terminal, command, since: Date.now() }])
    return terminal
  }

  async function restart(task: Task, terminal: Terminal, size: Size) {
    const run = runsOf(task.id).find((one) => one.terminal === terminal)
    if (!run) return false
    await inTurn(async () => {
      if (!terminal.isRunning()) await start(task, run.command, size)
    })
    return true
  }

  return {
    start: (task, command) => inTurn(() => start(task, command)),
    restart,
    async preview({ id, ports }) {
      const port = isBusy(id) ? await firstOpen(ports) : null
      const mayCome = ({ terminal, since }: Run) =>
        terminal.isRunning() && Date.now() - since < PENDING_MS
      return {
        preview_url: port && `http://localhost:${port}/`,
        preview_pending: port === null && runsOf(id).some(mayCome),
      }
    },
  }
}

async function firstOpen(ports: Session['ports']): Promise<string | null> {
  for (const port of Object.values(ports)) if (await isOpen(Number(port))) return port
  return null
}

/** Development servers listen on either kind of loopback address. */
async function isOpen(port: number): Promise<boolean> {
  const socket = connect({ port, host: 'localhost', timeout: 500 })
  socket.once('timeout', () => socket.destroy(new Error('Nobody answers.')))
  try {
    await once(socket, 'connect')
    return true
  } catch {
    return false
  } finally {
    socket.destroy()
  }
}
