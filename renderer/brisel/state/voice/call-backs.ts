/** Calls people back, or waits with that until they are at the window again. */
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import type { News } from '../../lib/voice/instructions'

export interface CallBackNews extends News {
  /** Whether it is still worth telling. */
  readonly isDue?: () => boolean
}

interface Caller {
  /** Tells it in the call that goes on. Answers whether there is one. */
  readonly announce: (news: News) => boolean
  readonly canCallBack: () => boolean
  readonly callBack: (news: News) => void
}

const WINDOW = { isVisible: isWindowVisible, onChange: onWindowVisibilityChange }

export function createCallBackScheduler(caller: Caller, shown = WINDOW) {
  let waiting: CallBackNews[] | null = null
  let endWatch = () => {}

  function tellAll(): void {
    if (!shown.isVisible()) return
    endWatch()
    const due = (waiting ?? []).filter(({ isDue }) => isDue?.() ?? true)
    waiting = null
    if (due.length === 0) return
    const news = {
      text: due.map(({ text }) => text).join('\n'),
      asks: due.some(({ asks }) => asks),
    }
    if (!caller.announce(news) && caller.canCallBack()) caller.callBack(news)
  }

  /** Answers whether it is told along with what waits already. */
  const join = (news: CallBackNews): boolean => {
    waiting?.push(news)
    return waiting !== null
  }
  return {
    join,
    callBack(news: CallBackNews): void {
      if (shown.isVisible()) return caller.callBack(news)
      if (join(news)) return
      waiting = [news]
      endWatch = shown.onChange(tellAll)
    },
  }
}
