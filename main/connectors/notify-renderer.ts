import { IPC } from '../../shared/ipc-channels'
import type { OAuthRefreshError } from '../../shared/ipc-records'
import { push } from '../system/ipc'

/** Tells the person that a connection has lost its sign-in, or keeps failing to renew it. */
export const notifyRenderer = (notice: OAuthRefreshError): void =>
  push(IPC.OAUTH_REFRESH_ERROR, notice)
