import { setTimeout as sleep } from 'node:timers/promises'
import { BridgeError } from '../../shared/browser/contract'
import type { StepRequest } from '../../shared/browser/steps'
import type { Off, View } from '../../shell/types'
import { leadsToClosed, refusedDestination } from './navigation-guards'

/** Shorter than a step may take, so that a slow page is no failure. */
const NAVIGATION_WAIT_MS = 30_000
/** In which a navigation begins, if there is one. */
const BEGIN_MS = 250
/** What a page gets for its pictures once its document is ready, and its scripts have run. */
const REST_MS = 2000
/** What it gets for scripts that are late. */
const SCRIPTS_MS = 4000
const LOOK_AGAIN_MS = 200
const PAGE_ANSWERS_MS = 1000

/** As browsers number failures. */
const ABORTED = -3
const BLOCKED = -20

const bad = (message: string) => new BridgeError('bad_request', message)
const blocked = (address: string) =>
  bad(`navigation to ${new URL(address).host} is blocked in this browser`)

/**
 * How long its document has been ready, in milliseconds. Scripts that draw a page may still come after that, and a
 * page about a failure is none that was asked for.
 */
const READY_FOR = `(() => {
  const [{ domInteractive, domContentLoadedEventEnd: end } = {}] = performance.getEntriesByType('navigation')
  if (!domInteractive || location.protocol === 'chrome-error:') return 0
  return performance.now() - (end || domInteractive + ${SCRIPTS_MS})
})()`

/** Follows what a tab is on its way to. A page may be there long before the last of its pictures, or without that. */
export class Arrival {
  #view: View | null = null
  #isComing = false
  #isCutOff = false
  /** Counts the addresses that were asked for. */
  #wishes = 0
  /** Counts the pages that were left, and those that came. */
  #moves = 0

  follow(view: View): void {
    this.#view = view
    view.onNavigated(() => {
      this.#moves += 1
      this.#isComing = false
    })
    // What is saved, or answered by nothing, leaves the page where it was.
    view.onFailed(({ isMainFrame }) => {
      if (isMainFrame) this.#isComing = false
    })
  }

  /** Another page was asked for. */
  readonly leave = (): void => {
    this.#moves += 1
    this.#isComing = true
  }

  /** Whether the page that is there is no longer the one that is meant. */
  get isComing(): boolean {
    return this.#isComing && this.#view?.status.loading === true
  }

  /** Whether only a part of the page came that was asked for last. */
  get isCutOff(): boolean {
    return this.#isCutOff
  }

  /** Opens an address, and waits for it as long as a step can. What loads longer goes on. */
  async load(view: View, url: string, closedPorts: readonly number[]): Promise<void> {
    const refusal = refusedDestination(url)
    if (refusal !== null) throw bad(refusal)
    this.#wishes += 1
    const wish = this.#wishes
    if (await leadsToClosed(url, closedPorts)) throw blocked(url)
    // Names take their time: an earlier wish must not come over a later one.
    if (wish !== this.#wishes) return
    /** The answer names the address that was asked for, and this one where that led. */
    let refused = url
    const off = view.onFailed(({ code, isMainFrame, url: at }) => {
      if (code === BLOCKED && isMainFrame) refused = at
    })
    this.leave()
    this.#isCutOff = false
    const loading = view.load(url)
    const result = await Promise.race([loading, this.#untilReadable(loading)]).finally(off)
    // A page that was left for another one did what it should.
    if (result?.ok) this.#isCutOff = result.isCutOff ?? false
    if (!result || result.ok || result.code === ABORTED) return
    if (result.code === BLOCKED) throw blocked(refused)
    throw bad(`could not open ${url}${result.text.startsWith('ERR_') ? ` (${result.text})` : ''}`)
  }

  /** Moves within the history, or loads the page anew. */
  async move(view: View, how: 'back' | 'forward' | 'reload'): Promise<void> {
    this.leave()
    const settled = this.watch()
    await view[how]()
    await settled()
  }

  /**
   * Begins before a step that may lead to another page.
   * @returns waits until what has begun since is there, if anything has
   */
  watch(): () => Promise<void> {
    const before = this.#moves
    const wasLoading = this.#view?.status.loading === true && !this.#isComing
    return async () => {
      if (this.#moves === before || !this.#view?.status.loading) await sleep(BEGIN_MS)
      if (this.#moves !== before || !wasLoading) await this.untilHere()
    }
  }

  /** Waits until nothing loads any more, or the page can be read without the rest. */
  async untilHere(): Promise<void> {
    const view = this.#view
    if (!view?.status.loading) return
    let off: Off = () => undefined
    const stopped = new Promise<void>((resolve) => {
      off = view.onStatus(({ loading }) => {
        if (!loading) resolve()
      })
    })
    await Promise.race([stopped, this.#untilReadable(stopped)]).finally(off)
  }

  /** @param end when nobody waits any more */
  async #untilReadable(end: Promise<unknown>): Promise<null> {
    const until = Date.now() + NAVIGATION_WAIT_MS
    let isOver = false
    const stop = () => {
      isOver = true
    }
    end.then(stop, stop)
    while (!isOver && Date.now() < until) {
      if (!this.#isComing && (await this.#readyFor()) > REST_MS) break
      await Promise.race([end, sleep(LOOK_AGAIN_MS, undefined, { ref: false })])
    }
    return null
  }

  /** A busy page answers late, or never. */
  #readyFor(): Promise<number> {
    const asked = this.#view?.evaluate<number>(READY_FOR, 'isolated').catch(() => 0)
    return Promise.race([asked ?? 0, sleep(PAGE_ANSWERS_MS, 0, { ref: false })])
  }
}

/** Browsers ask nothing for a page that nobody has touched. The event is of the kind whose answers count. */
const WANTS_TO_STAY = `(() => {
  if (!navigator.userActivation.hasBeenActive) return false
  const event = document.createEvent('BeforeUnloadEvent')
  event.initEvent('beforeunload', false, true)
  window.dispatchEvent(event)
  return event.defaultPrevented || event.returnValue !== ''
})()`

/** Whether a page objects to being left. The engine doesn't ask embedded ones, and one that stands still can't say. */
export const wantsToStay = (view: View): Promise<boolean> =>
  Promise.race([
    view.evaluate<boolean>(WANTS_TO_STAY, 'isolated').catch(() => false),
    sleep(PAGE_ANSWERS_MS, false, { ref: false }),
  ])

/** Whether a step may lead to another page, which is then the one to read. */
export const mayLeadOn = ({ step, includePage }: StepRequest): boolean =>
  includePage && ['click', 'press', 'type', 'select'].includes(step.action)
