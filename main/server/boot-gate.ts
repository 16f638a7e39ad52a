import { defer } from '../system/defer'

/** Falls once it is known whether the server runs, and with which credential. */
export const bootServer = defer()
/** Falls once the updates found at the start are applied or declined. */
export const bootUpdate = defer()

/** What the page waits for before it leaves its loading screen. Never fails. */
export async function awaitBootSettled(): Promise<void> {
  await Promise.all([bootServer.settled, bootUpdate.settled])
}
