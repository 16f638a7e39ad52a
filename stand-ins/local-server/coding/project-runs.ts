import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { connect } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { oneAtATime } from '../../files'
import { folderFor } from './project-commands'
import type { CodeProjects } from './projects'
import type { ProjectCommand, Session } from './records'
import { Refusal } from './refusal'
import type { Task } from './store/task-store'
import { portsFor } from './task-environment'
import { runCommand, shortened } from './tools/command'
import type { CommandResult } from './tools/command'

/** Programs of a project that run until somebody stops them, such as the server of its own page. */
export interface ProjectRuns {
  /** A second start of the same command takes the place of the first. */
  readonly start: (task: Task, command: ProjectCommand) => Promise<void>
  /** Where the page is that a task's programs serve, or whether one may still come. */
  readonly preview: (session: Session) => Promise<Preview>
  /** All that run for a task. */
  readonly stop: (taskId: string) => Promise<void>
}

interface Preview {
  readonly preview_url: string | null
  readonly preview_pending: boolean
}

interface Run {
  readonly command: ProjectCommand
  readonly since: number
  readonly stopping: AbortController
  readonly ended: Promise<CommandResult>
}

/** Whoever has not begun to listen by then will not. */
const PENDING_MS = 60_000
/** A wrong command fails at once, and the person should hear why. */
const FIRST_LOOK_MS = 700
const FOR_EVER_MS = 2 ** 31 - 1
const LONGEST_REASON = 600

export function openProjectRuns(
  projects: CodeProjects,
  variablesFor: (session: Session) => Readonly<Record<string, string>>,
): ProjectRuns {
  const running = new Map<string, readonly Run[]>()
  const inTurn = oneAtATime()
  const runsOf = (taskId: string) => running.get(taskId) ?? []

  async function end(runs: readonly Run[]) {
    for (const { stopping } of runs) stopping.abort()
    await Promise.all(runs.map(({ ended }) => ended))
  }

  function launch(task: Task, command: ProjectCommand): Run {
    const session = task.session()
    const stopping = new AbortController()
    const ended = runCommand(command.argv, {
      cwd: folderFor(session, command),
      signal: stopping.signal,
      variables: variablesFor(session),
      patienceMs: FOR_EVER_MS,
    })
    const run = { command, since: Date.now(), stopping, ended }
    running.set(task.id, [...runsOf(task.id), run])
    void ended.then(({ code, output }) => {
      running.set(
        task.id,
        runsOf(task.id).filter((one) => one !== run),
      )
      const line = command.argv.join(' ')
      const data = { command: line, aggregatedOutput: output, exitCode: code }
      const about = { type: 'command', title: line, item_id: randomUUID() } as const
      task.tell({ ...about, phase: 'completed', data })
    })
    return run
  }

  async function start(task: Task, command: ProjectCommand) {
    const isSame = (run: Run) =>
      run.command.id === command.id && run.command.resource_id === command.resource_id
    await end(runsOf(task.id).filter(isSame))
    const { ports, project_id: id } = task.session()
    const project = projects.find(id)
    // The task may be weeks old, and its ports somebody else's by now.
    if (project && runsOf(task.id).length === 0 && (await firstOpen(ports)) !== null) {
      task.keep({ ports: await portsFor(project) })
    }
    const run = launch(task, command)
    const early = await Promise.race([run.ended, wait(FIRST_LOOK_MS, null, { ref: false })])
    if (early && early.code !== 0) {
      throw new Refusal(409, shortened(early.output.trim(), LONGEST_REASON) || 'It ended at once.')
    }
  }

  return {
    start: (task, command) => inTurn(() => start(task, command)),
    async preview({ id, ports }) {
      const runs = runsOf(id)
      const port = runs.length > 0 ? await firstOpen(ports) : null
      const isYoung = runs.some(({ since }) => Date.now() - since < PENDING_MS)
      return {
        preview_url: port && `http://localhost:${port}/`,
        preview_pending: port === null && isYoung,
      }
    },
    stop: (taskId) => end(runsOf(taskId)),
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
