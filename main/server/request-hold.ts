/** While a server starts, the window's requests to it wait instead of failing. */
interface Hold {
  readonly settled: Promise<void>
  readonly release: () => void
}

let hold: Hold | null = null

/** Holds requests until the release, or until the limit when a start never ends. */
export function holdRequestsForStart(limitMs: number): void {
  if (hold) return
  let settle = () => {}
  const settled = new Promise<void>((resolve) => {
    settle = resolve
  })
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
