import { IPC } from '../../../shared/ipc-channels'
import type { ServerUpdateNotice } from '../../../shared/ipc-records'
import { push } from '../../system/ipc'

/** Tells the page what the server's updater does. Its failures must not leave the page waiting. */
export function tellServerUpdate(notice: ServerUpdateNotice): void {
  push(IPC.SERVER_UPDATE_STATUS, notice)
  if (notice.phase === 'downloading') {
    push(IPC.UI_UPDATE_STATUS, { phase: 'downloading', version: notice.to })
  } else if (notice.phase === 'restarting') push(IPC.UI_UPDATE_STATUS, { phase: 'reloading' })
}
