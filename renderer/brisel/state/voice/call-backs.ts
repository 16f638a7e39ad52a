/** Calls people back, or waits with that until they are at the window and can be reached. */
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import type { News } from '../../lib/voice/instructions'

const TRIES = 4
const RETRY_MS = 15_000

export interface CallBackNews extends News {
  /** Whether it is still worth telling. */
  readonly isDue?: () => boolean
  /** How often the line broke before anybody heard it. */
  readonly failures?: number
}

interface Caller {
  /** Tells it in the call that goes on. Answers whether there is one. */
  readonly announce: (news: News) => boolean
  readonly canCallBack: () => boolean
  readonly callBack: (news: News) => void
}

const WINDOW = { isVisible: isWindowVisible, onChange: onWindowVisibilityChange }

const joined = (all: readonly CallBackNews[]): CallBackNews => ({
  text: all.map(({ text }) => text).join('\n'),
  asks: all.some(({ asks }) => asks),
  failures: Math.max(...all.map(({ failures = 0 }) => failures)),
})

export function createCallBackScheduler(caller: Caller, shown = WINDOW) {
  let waiting: CallBackNews[] | null = null
  let endWait = () => {}

  function tellAll(): void {
    if (!shown.isVisible()) return
    endWait()
    const due = (waiting ?? []).filter(({ isDue }) => isDue?.() ?? true)
    waiting = null
    if (due.length === 0) return
    const news = due.length === 1 && due[0] ? due[0] : joined(due)
    if (!caller.announce(news) && caller.canCallBack()) caller.callBack(news)
  }
  const tellWhenShown = (): void => {
    endWait = shown.onChange(tellAll)
  }

  /** Answers whether it is told along with what waits already. */
  const join = (news: CallBackNews): boolean => {
    waiting?.push(news)
    return waiting !== null
  }
  return {
    join,
    tellAll,
    callBack(news: CallBackNews): void {
      if (shown.isVisible()) return caller.callBack(news)
      if (join(news)) return
      waiting = [news]
      tellWhenShown()
    },
    /** The line broke before anybody heard it, and may be away for a while. Answers whether it tries again. */
    tellAgain(news: CallBackNews): boolean {
      const failures = (news.failures ?? 0) + 1
      const again = { ...news, failures }
      if (failures > TRIES) return false
      if (join(again)) return true
      waiting = [again]
      const timer = setTimeout(() => {
        tellWhenShown()
        tellAll()
      }, RETRY_MS * failures)
      endWait = () => clearTimeout(timer)
      return true
    },
  }
}
