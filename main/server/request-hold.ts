import { defer } from '../system/defer'

interface Hold {
  readonly settled: Promise<void>
  readonly release: () => void
}

/** While a server starts, the window's requests to it wait instead of failing. */
let hold: Hold | null = null

/** Holds requests until the release, or until the limit when a start never ends. */
export function holdRequestsForStart(limitMs: number): void {
  if (hold) return
  const { settled, settle } = defer()
  const timer = setTimeout(releaseRequestsHeldForStart, limitMs)
  timer.unref()
  const release = () => {
    clearTimeout(timer)
    settle()
  }
  hold = { settled, release }
}

export function releaseRequestsHeldForStart(): void {
  hold?.release()
  hold = null
}

/** What a request to the server waits for, or null while no start holds requests. */
export const untilServerStartSettles = (): Promise<void> | null => hold?.settled ?? null
