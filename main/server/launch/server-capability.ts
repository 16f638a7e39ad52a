import { briselHome } from '../../home/brisel-home'
import {
  forgetServerClearsPendingCredentials,
  installedServerClearsPendingCredentials,
  recordServerClearsPendingCredentials,
  settleUnconfirmedClears,
} from '../../home/pending-credential-clear'

/** What a server of this run said; null before one answered. It outlives the server's stop. */
let seen: boolean | null = null

/** Whether the installed server clears, at its start, the keys that a sign-out left behind. */
export const serverClearsPendingCredentials = (): boolean | null =>
  seen ?? installedServerClearsPendingCredentials(briselHome())

export function noteServerClearsPendingCredentials(clears: boolean): void {
  seen = clears
  recordServerClearsPendingCredentials(briselHome(), clears)
  settleUnconfirmedClears(briselHome(), clears)
}

/** For an install that replaces the server, before it begins. */
export function forgetServerCapability(): void {
  seen = null
  forgetServerClearsPendingCredentials(briselHome())
}
