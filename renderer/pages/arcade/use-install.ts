/*
 * Runs an installation through the host and gathers its events into one React state. The steps,
 * the log and the outcome arrive as events, while starting and cancelling are requests whose own
 * failure is written into the same state. `installProgress` turns that state into a share of the
 * bar, with 1 for full.
 */
import { useCallback, useEffect, useState } from 'react'
import type { InstallStep } from '../../../shared/ipc-records'
import { sharedTranslator } from '../../lib/i18n'
import { isStepFinished } from '../../lib/install-steps'
import { host } from '../../platform/host'
import { messageOf } from './message-of'

interface InstallState {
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
  // After an error only 'done' counts: with 4 steps, 2 done and 1 skipped, the bar stands at 2 / 4
  // = 0.5. The empty list has returned by now, so this never divides by zero.
  const isFinished = ({ status }: InstallStep) => status === 'done'
  return steps.filter(phase === 'error' ? isFinished : isStepFinished).length / steps.length
}

/** The installation that the main process runs, from the moment this is mounted. */
export function useInstall() {
  const [state, setState] = useState(BEGINNING)
  const change = useCallback(
    (changes: Partial<InstallState>) => setState((before) => ({ ...before, ...changes })),
    [],
  )
  const addToLog = useCallback(
    (text: string) => setState((before) => ({ ...before, log: before.log + text })),
    [],
  )
  const start = useCallback(async () => {
    try {
      await host.startInstall()
    } catch (error) {
      change({ phase: 'error', error: messageOf(error), isCancelling: false })
    }
  }, [change])

  // Subscribes before it starts, or early events would be lost. The listed callbacks keep their
  // identity, so a new render does not start another installation. Unmounting ends the listening
  // and sends no cancel.
  useEffect(() => {
    const end = (changes: Partial<InstallState>) => change({ ...changes, isCancelling: false })
    const subscriptions = [
      host.onInstallProgress((steps) => change({ steps })),
      host.onInstallLog(addToLog),
      host.onInstallDone(() => end({ phase: 'done' })),
      host.onInstallError((error) => end({ phase: 'error', error })),
      host.onInstallCancelled(() =>
        end({ phase: 'error', error: sharedTranslator('setup')('install.cancelled') }),
      ),
    ]
    void start()
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [addToLog, change, start])

  return {
    ...state,
    // Once the request went through, `isCancelling` stays set until one of the end events clears
    // it. Only a failed request clears it here.
    async cancel() {
      change({ isCancelling: true })
      try {
        await host.cancelInstall()
        addToLog(`\n${sharedTranslator('setup')('install.cancellingLog')}\n`)
      } catch {
        change({ isCancelling: false })
      }
    },
    async retry() {
      // The steps stay until the next progress event replaces them. The subscriptions made at
      // mount are still in place, so starting again is enough.
      change({ phase: 'installing', log: '', error: '', isCancelling: false })
      await start()
    },
  }
}
