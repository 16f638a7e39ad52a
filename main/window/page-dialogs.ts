import { IPC } from '../../shared/ipc-channels'
import type { DialogAnswer, PageDialog, View } from '../../shell/types'
import { isDialogAnswer } from '../browser/pane-requests'
import { TabDialogs } from '../browser/tab-dialogs'
import { answer, push } from '../system/ipc'

/** A page that asks again so soon may do so without end, and the person can keep it from that for a while. */
const SOON_MS = 5000
const STOPPED_FOR_MS = 60_000

/** What pages of the agent ask with `confirm` and its like: the app's page, in which they lie, draws it. */
export function followPageDialogs(page: View) {
  const dialogs: TabDialogs = new TabDialogs(() => push(IPC.APP_PAGE_DIALOG, dialogs.current))
  let timer: NodeJS.Timeout | undefined
  const forget = () => {
    if (!dialogs.current) dialogs.reset()
  }
  const ends = [
    page.onLoaded(() => dialogs.reset()),
    answer(IPC.APP_ANSWER_DIALOG, (given) => {
      if (!isDialogAnswer(given)) return
      dialogs.answer(given)
      clearTimeout(timer)
      timer = setTimeout(forget, given.stop ? STOPPED_FOR_MS : SOON_MS)
    }),
  ]
  return {
    ask: async (asked: PageDialog): Promise<DialogAnswer> =>
      // The app itself is never left by a page in it.
      asked.kind === 'beforeunload' ? { accept: false } : dialogs.ask(asked, ''),
    end() {
      clearTimeout(timer)
      for (const end of ends) end()
    },
  }
}
