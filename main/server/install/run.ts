import type { Pushes } from '../../../shared/ipc-channels'
import type { InstallStep, InstallStepStatus } from '../../../shared/ipc-records'
import { messageOf } from '../../../node/fetch-error'
import { proxyEnvironment } from '../../../node/proxy'
import { ABORT_POLL_MS, type CommandResult, runCommand } from './command'

type InstallPush = Extract<keyof Pushes, `install:${string}`>

/** The page that shows the installation. */
export interface InstallerPage {
  readonly push: <Channel extends InstallPush>(channel: Channel, ...values: Pushes[Channel]) => void
}

/** What a step came to: its final status, or the message of the failure that ends the installation. */
export type StepOutcome = 'done' | 'warning' | { readonly failure: string }

export const failure = (message: string): StepOutcome => ({ failure: message })

/** One installation under way: what its steps show, and whether the person still wants it. */
export interface InstallRun {
  readonly shouldAbort: () => boolean
  /** Shows one line. */
  readonly log: (line: string) => void
  /** Waits for what only asks, such as a download: a cancel lets go of it, and ends the step. */
  readonly unlessCancelled: <T>(asking: Promise<T>) => Promise<T>
  readonly command: (
    file: string,
    args: readonly string[],
    env?: Readonly<Record<string, string>>,
  ) => Promise<CommandResult>
}

export interface PlannedStep {
  readonly id: string
  readonly label: string
  readonly run: (run: InstallRun) => Promise<StepOutcome>
}

export type InstallEnd = 'done' | 'failed' | 'cancelled'

/** Runs the steps in their order and tells the page of each. A cancel is answered after each. */
export async function runSteps(
  planned: readonly PlannedStep[],
  page: InstallerPage,
  shouldAbort: () => boolean,
): Promise<InstallEnd> {
  let steps: readonly InstallStep[] = planned.map(({ id, label }) => ({
    id,
    label,
    status: 'pending',
  }))
  const mark = (status: InstallStepStatus, which: (step: InstallStep) => boolean) => {
    steps = steps.map((step) => (which(step) ? { ...step, status } : step))
    page.push('install:progress', steps)
  }
  const show = (text: string) => page.push('install:log', text)
  const run: InstallRun = {
    shouldAbort,
    log(line) {
      // Once the person has cancelled, what became of the step is no news.
      if (!shouldAbort()) show(`${line}\n`)
    },
    unlessCancelled: (asking) => untilCancelled(asking, shouldAbort),
    async command(file, args, env) {
      const surroundings = { ...(await proxyEnvironment()), ...env }
      return runCommand(file, args, { env: surroundings, onOutput: show, shouldAbort })
    },
  }
  const cancel = (): InstallEnd => {
    mark('skipped', ({ status }) => status === 'running' || status === 'pending')
    show('\nInstallation cancelled by user.\n')
    page.push('install:cancelled')
    return 'cancelled'
  }

  for (const step of planned) {
    if (shouldAbort()) return cancel()
    const isThis = ({ id }: InstallStep) => id === step.id
    mark('running', isThis)
    const outcome = await attempt(step, run)
    if (shouldAbort()) return cancel()
    if (typeof outcome === 'string') {
      mark(outcome, isThis)
      continue
    }
    mark('error', isThis)
    page.push('install:error', outcome.failure)
    return 'failed'
  }
  return 'done'
}

async function untilCancelled<T>(asking: Promise<T>, shouldAbort: () => boolean): Promise<T> {
  let watch: NodeJS.Timeout | undefined
  const cancelled = new Promise<never>((_, reject) => {
    watch = setInterval(() => {
      if (shouldAbort()) reject(new Error('Cancelled'))
    }, ABORT_POLL_MS)
  })
  try {
    return await Promise.race([asking, cancelled])
  } finally {
    clearInterval(watch)
  }
}

async function attempt(step: PlannedStep, run: InstallRun): Promise<StepOutcome> {
  try {
    return await step.run(run)
  } catch (error) {
    const message = messageOf(error)
    run.log(`\nUnexpected error: ${message}`)
    return failure(message)
  }
}
