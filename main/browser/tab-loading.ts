import { setTimeout as sleep } from 'node:timers/promises'
import { BridgeError } from '../../shared/browser/contract'
import type { StepRequest } from '../../shared/browser/steps'
import type { View } from '../../shell/types'
import { leadsToClosed, refusedDestination } from './navigation-guards'

/** Shorter than a step may take, so that a slow page is no failure. */
const NAVIGATION_WAIT_MS = 30_000
/** In which a navigation begins, if there is one. */
const BEGIN_MS = 250

/** As browsers number failures. */
const ABORTED = -3
const BLOCKED = -20

const bad = (message: string) => new BridgeError('bad_request', message)
const blocked = (address: string) =>
  bad(`navigation to ${new URL(address).host} is blocked in this browser`)

/** Opens an address, and waits for it as long as a step can. What loads longer goes on. */
export async function loadPage(
  view: View,
  url: string,
  closedPorts: readonly number[],
): Promise<void> {
  const refusal = refusedDestination(url)
  if (refusal !== null) throw bad(refusal)
  if (await leadsToClosed(url, closedPorts)) throw blocked(url)
  /** The answer names the address that was asked for, and this one where that led. */
  let refused = url
  const off = view.onFailed(({ code, isMainFrame, url: at }) => {
    if (code === BLOCKED && isMainFrame) refused = at
  })
  const result = await Promise.race([
    view.load(url),
    sleep(NAVIGATION_WAIT_MS, null, { ref: false }),
  ]).finally(off)
  // A page that was left for another one did what it should.
  if (!result || result.ok || result.code === ABORTED) return
  if (result.code === BLOCKED) throw blocked(refused)
  throw bad(`could not open ${url}${result.text.startsWith('ERR_') ? ` (${result.text})` : ''}`)
}

/** Whether a step may lead to another page, which is then the one to read. */
export const mayLeadOn = ({ step, includePage }: StepRequest): boolean =>
  includePage && ['click', 'press', 'type', 'select'].includes(step.action)

/** Waits until what was begun has loaded, if anything loads. */
export async function settle(view: View, begun: Promise<void>): Promise<void> {
  await begun
  if (!view.status.loading) await sleep(BEGIN_MS)
  await loaded(view)
}

/** Waits until nothing loads any more, though not for ever. */
export async function loaded(view: View): Promise<void> {
  if (!view.status.loading) return
  await new Promise<void>((resolve) => {
    const end = () => {
      clearTimeout(timer)
      off()
      resolve()
    }
    const timer = setTimeout(end, NAVIGATION_WAIT_MS)
    const off = view.onStatus(({ loading }) => {
      if (!loading) end()
    })
  })
}
