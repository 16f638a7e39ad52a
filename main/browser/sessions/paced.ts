/** Runs at once, then no more often than that. Whatever was asked meanwhile happens at the end of the pause. */
export function paced(act: () => void, pauseMs: number): () => void {
  let isResting = false
  let isWanted = false
  return function run() {
    isWanted = isResting
    if (isResting) return
    isResting = true
    setTimeout(() => {
      isResting = false
      if (isWanted) run()
    }, pauseMs).unref()
    act()
  }
}
