/**
 * Runs work that is asked for again and again. While it runs, any number of requests cause one more run.
 * Each request ends when what it asked for is done, or fails with it.
 */
export function oneAtATime(work: () => Promise<unknown>): () => Promise<void> {
  let isWanted = false
  let running: Promise<void> | null = null
  const run = async () => {
    try {
      while (isWanted) {
        isWanted = false
        await work()
      }
    } finally {
      running = null
    }
  }
  return () => {
    isWanted = true
    running ??= run()
    return running
  }
}
