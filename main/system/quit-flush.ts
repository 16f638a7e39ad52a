/** The longest time that a quit waits for the last writes. */
export const QUIT_FLUSH_CEILING_MS = 2000

type Flush = () => Promise<unknown>
/** Keeps a writer from beginning anything new; answers how it may go on. */
type Hold = () => () => void

const flushes: Flush[] = []
const holds: Hold[] = []

/** For writes that must reach the disk before the process ends. */
export function registerQuitFlush(flush: Flush): void {
  flushes.push(flush)
}

export function registerQuitHold(hold: Hold): void {
  holds.push(hold)
}

export function holdQuitWriters(): () => void {
  const resumes = holds.map((hold) => hold())
  return () => resumes.forEach((resume) => resume())
}

/** True when every flush ended in time, well or not. */
export const runQuitFlushes = (timeoutMs = QUIT_FLUSH_CEILING_MS): Promise<boolean> =>
  endsWithin(Promise.allSettled(flushes.map(async (flush) => flush())), timeoutMs)

/** Whether the work settles within the time. It goes on when it does not; its failure counts as an end. */
export function endsWithin(work: Promise<unknown>, timeoutMs: number): Promise<boolean> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => resolve(false), timeoutMs)
    const ended = () => {
      clearTimeout(timer)
      resolve(true)
    }
    work.then(ended, ended)
  })
}
