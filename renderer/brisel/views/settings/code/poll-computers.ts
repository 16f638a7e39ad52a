import { isWindowVisible, onWindowVisibilityChange } from '../../../../lib/page/window-visibility'

const EVERY_MS = 5000
const AT_MOST_EVERY_MS = 60_000

/**
 * Calls again and again while somebody can see the answer. After failures the pauses grow.
 * @param load answers whether it went well
 * @returns how to end it
 */
export function pollWhileVisible(load: () => Promise<boolean>): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let pause = EVERY_MS
  let isLoading = false
  let isOver = false
  const poll = async () => {
    if (isLoading) return
    isLoading = true
    clearTimeout(timer)
    const isDone = await load()
    isLoading = false
    if (isOver) return
    pause = isDone ? EVERY_MS : Math.min(AT_MOST_EVERY_MS, pause * 2)
    timer = setTimeout(pollIfVisible, pause)
  }
  const pollIfVisible = () => {
    if (isWindowVisible()) void poll()
  }
  void poll()
  const endWatch = onWindowVisibilityChange(pollIfVisible)
  return () => {
    isOver = true
    clearTimeout(timer)
    endWatch()
  }
}
