/** Paces what is drawn again and again, as an answer that streams. */

/** A hidden window draws no frames, and its work goes on all the same. */
const WITHOUT_FRAMES_MS = 100

/** Runs at the next frame, or soon where there is none. Gives back how to cancel it. */
function onNextFrame(run: () => void): () => void {
  const cancel = () => {
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
  const once = () => {
    cancel()
    run()
  }
  const frame = requestAnimationFrame(once)
  const timer = setTimeout(once, WITHOUT_FRAMES_MS)
  return cancel
}

/** Lets the page show what changed before work goes on. */
export const nextPaint = (): Promise<void> =>
  new Promise((resolve) => {
    onNextFrame(() => onNextFrame(resolve))
  })

export interface FrameScheduler {
  readonly request: () => void
  /** Draws now what was asked for, if anything was. */
  readonly flushPending: () => void
}

/** Draws at most once a frame, and leaves the page as much time as the last drawing took. */
export function createFrameScheduler(render: () => void): FrameScheduler {
  let isPending = false
  let cancel: (() => void) | null = null
  let earliest = 0

  const draw = () => {
    cancel = null
    if (!isPending) return
    isPending = false
    const start = performance.now()
    render()
    const end = performance.now()
    earliest = end + (end - start)
  }
  const askForFrame = () => {
    cancel = onNextFrame(draw)
  }

  return {
    request() {
      isPending = true
      if (cancel) return
      const wait = earliest - performance.now()
      if (wait <= 0) return askForFrame()
      const timer = setTimeout(askForFrame, wait)
      cancel = () => clearTimeout(timer)
    },
    flushPending() {
      if (!isPending) return
      cancel?.()
      draw()
    },
  }
}
