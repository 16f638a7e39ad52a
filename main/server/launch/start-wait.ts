import { SERVER_REFUSAL_PREFIX } from '../../../shared/server-launch'

export interface StartObservation {
  readonly healthy: boolean
  readonly incompatible?: boolean
  readonly spawnError: string | null
  readonly exited: boolean
  readonly elapsedMs: number
  readonly capMs: number
}
export type StartWaitStep =
  | { readonly action: 'ready' }
  | { readonly action: 'poll' }
  | {
      readonly action: 'fail'
      readonly kind: 'incompatible' | 'spawn-error' | 'exited' | 'timeout'
    }

/**
 * One step of the wait for a starting server. Health comes before liveness: a launcher that hands
 * off and exits looks like a crash, yet its server is up.
 */
export function decideStartWait(seen: StartObservation): StartWaitStep {
  if (seen.healthy) return { action: 'ready' }
  if (seen.incompatible) return { action: 'fail', kind: 'incompatible' }
  if (seen.spawnError !== null) return { action: 'fail', kind: 'spawn-error' }
  if (seen.exited) return { action: 'fail', kind: 'exited' }
  return seen.elapsedMs >= seen.capMs ? { action: 'fail', kind: 'timeout' } : { action: 'poll' }
}

/** The last line in which the server says why it refused to start. */
export function serverStartRefusal(output: string): string | null {
  const lines = output.split(/\r?\n/).map((line) => line.trim())
  return lines.findLast((line) => line.startsWith(SERVER_REFUSAL_PREFIX)) ?? null
}

export interface StartFailure {
  readonly kind: 'incompatible' | 'spawn-error' | 'exited' | 'timeout' | 'credential-clear'
  readonly exitCode: number | null
  readonly spawnError: string | null
  readonly elapsedMs: number
  readonly refusal: string | null
}

/** An early death must read as one, so short times keep a decimal. */
function elapsedText(ms: number): string {
  const seconds = ms / 1000
  return seconds < 10 ? `${(Math.round(ms / 100) / 10).toFixed(1)}s` : `${Math.round(seconds)}s`
}

export function startFailureMessage(failure: StartFailure): string {
  const elapsed = elapsedText(failure.elapsedMs)
  switch (failure.kind) {
    case 'spawn-error':
      return `The backend could not be launched: ${failure.spawnError || 'unknown spawn error'}.`
    case 'exited': {
      const code = failure.exitCode === null ? 'no exit code' : `code ${failure.exitCode}`
      const refusal = failure.refusal ? ` ${failure.refusal}` : ''
      return `The backend exited while starting up (${code}) after ${elapsed}.${refusal}`
    }
    case 'timeout':
      return `The backend was still starting after ${elapsed} and never answered /health.`
    case 'incompatible':
      return 'The backend is running, but it is too old for this version of Verdile Brisel.'
    case 'credential-clear':
      return 'The backend stopped before serving because it could not remove the API keys a sign-out left behind.'
  }
}
