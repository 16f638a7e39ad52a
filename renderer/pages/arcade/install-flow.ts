/*
 * Turns the desktop host's installation events into one state that a screen can draw. `begin`
 * subscribes and starts; from then on the events change the store, while `cancel` and `retry` send
 * requests to the host. Failures to start, reported errors and cancellations all end in the phase
 * `error`, from which `retry` leads back to `installing`.
 */
import type { InstallStep } from '../../../shared/ipc-records'
import { sharedTranslator } from '../../lib/i18n'
import { isStepFinished } from '../../lib/install-steps'
import { changerOf, createStore } from '../../lib/store'
import { readable } from '../../lib/message-of'
import { host } from '../../platform/host'
import { failureText } from './failure-text'

export interface InstallState {
  readonly phase: 'installing' | 'done' | 'error'
  readonly steps: readonly InstallStep[]
  readonly log: string
  readonly error: string
  readonly isCancelling: boolean
}

const BEGINNING: InstallState = {
  phase: 'installing',
  steps: [],
  log: '',
  error: '',
  isCancelling: false,
}

/** A first cell is lit while the installation prepares. */
const PREPARING = 0.05

/** A cancel marks what it left out as skipped: that is not done, so it does not fill the bar. */
export function installProgress({ phase, steps }: Pick<InstallState, 'phase' | 'steps'>): number {
  if (phase === 'done') return 1
  if (steps.length === 0) return PREPARING
  // After an error only steps that are `done` count: one done of four gives 0.25, whatever was
  // skipped.
  const isDone = ({ status }: InstallStep) => status === 'done'
  return steps.filter(phase === 'error' ? isDone : isStepFinished).length / steps.length
}

type InstallHost = Pick<
  typeof host,
  | 'startInstall'
  | 'cancelInstall'
  | 'onInstallProgress'
  | 'onInstallLog'
  | 'onInstallDone'
  | 'onInstallError'
  | 'onInstallCancelled'
>

/** The installation that the main process runs, as its screen shows it. */
export function createInstall(desktop: InstallHost = host) {
  const text = sharedTranslator('setup')
  const state = createStore(BEGINNING)
  const change = changerOf(state)
  // Reads the log at the moment of the call, so pieces that arrive one after another are all kept.
  const addToLog = (added: string) => change({ log: state.get().log + added })
  const fail = (error: string) => change({ phase: 'error', error, isCancelling: false })

  // A rejected start becomes the phase `error`, so callers need not catch anything.
  const start = () => desktop.startInstall().catch((error: unknown) => fail(failureText(error)))

  return {
    state,
    /** Starts it, and follows it until the returned function is called. */
    begin: () => {
      // Subscribed before the start, so that no early event is missed.
      const subscriptions = [
        desktop.onInstallProgress((steps) => change({ steps })),
        desktop.onInstallLog(addToLog),
        desktop.onInstallDone(() => change({ phase: 'done', isCancelling: false })),
        desktop.onInstallError((reason) => fail(readable(reason) || reason)),
        desktop.onInstallCancelled(() => fail(text('install.cancelled'))),
      ]
      void start()
      return () => {
        for (const unsubscribe of subscriptions) unsubscribe()
      }
    },
    cancel: async () => {
      // Stays set after the request succeeds, and the button stays disabled, until an event ends
      // the installation. Only a failed request resets it here, so that the person can try again.
      change({ isCancelling: true })
      try {
        await desktop.cancelInstall()
        addToLog(`\n${text('install.cancellingLog')}\n`)
      } catch {
        change({ isCancelling: false })
      }
    },
    retry: () => {
      // The old steps stay on view until new progress replaces them. The subscriptions of `begin`
      // still hold, so only the start is repeated.
      change({ phase: 'installing', log: '', error: '', isCancelling: false })
      return start()
    },
  }
}
