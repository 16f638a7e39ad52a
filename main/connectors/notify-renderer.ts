import { IPC } from '../../shared/ipc-channels'
import type { OAuthRefreshError } from '../../shared/ipc-records'
import { push } from '../system/ipc'

/** By connection: a page that has just opened doesn't listen yet, and takes them when it does. */
const untold = new Map<string, OAuthRefreshError>()

/** Tells the person that a connection has lost its sign-in, or keeps failing to renew it. */
export function notifyRenderer(notice: OAuthRefreshError): void {
  untold.set(JSON.stringify([notice.engine, notice.name]), notice)
  push(IPC.OAUTH_REFRESH_ERROR, notice)
}

export function takeNotices(): readonly OAuthRefreshError[] {
  const notices = [...untold.values()]
  untold.clear()
  return notices
}
