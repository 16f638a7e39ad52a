import { BridgeError } from '../../shared/browser/contract'
import type { PageAnswer } from '../../shared/browser/page'
import type { FrameInfo, View } from '../../shell/types'
import { challengesFrom } from './challenges'
import { realPacing } from './input'
import { pageAnswer, PAGE_READ_TIMEOUT_MS, pageWorldSource } from './page-script'
import type { Aim, PageReply, PageRequest, PageRequestKind } from './page-script/types'
import type { TabDialogs } from './tab-dialogs'
import { unlessGone, within } from './tab-limits'
import { Arrival } from './tab-loading'

export const MAX_ELEMENTS = 300
/** Well within the time that a read may take. */
const ARRIVAL_MS = 5000
const MOST_TRIES = 20
const TRY_AGAIN_MS = 50

/** A new view's blank page bears a mark of ours. */
export const plainAddress = (url: string): string => url.replace(/^about:blank#.*/, 'about:blank')

/** Whether a question met a page that was just going on to another. */
const wasLeft = (error: unknown): boolean =>
  error instanceof Error && /context|navigated/i.test(error.message)

/** What a tab asks of its page, whichever that is by then. */
export class TabPage {
  readonly #opening: () => Promise<View>
  readonly #dialogs: TabDialogs
  readonly arrival = new Arrival()
  /** The load that was asked for last. Whoever reads then means the page that comes. */
  arriving: Promise<unknown> = Promise.resolve()

  constructor(opening: () => Promise<View>, dialogs: TabDialogs) {
    this.#opening = opening
    this.#dialogs = dialogs
  }

  async run<K extends PageRequestKind>(
    request: PageRequest<K>,
    tries = MOST_TRIES,
  ): Promise<PageReply<K>> {
    const view = await this.#opening()
    try {
      return await unlessGone(view, () =>
        view.evaluate<PageReply<K>>(pageWorldSource(request), 'isolated'),
      )
    } catch (error) {
      if (tries === 0 || !wasLeft(error)) throw error
      await this.arriving
      if (view.gone) throw new BridgeError('page_busy', 'the page has crashed; open it again')
      await realPacing.sleep(TRY_AGAIN_MS)
      return this.run(request, tries - 1)
    }
  }

  /** Answers in time, or says why the page doesn't. */
  ask<K extends PageRequestKind>(
    request: PageRequest<K>,
    ready: Promise<void> = Promise.resolve(),
  ): Promise<PageReply<K>> {
    return this.#inTime(() => ready.then(() => this.run(request)))
  }

  /** The other page in which a step would act. One that has just moved on has none that was meant. */
  frameAt(aim: Aim): Promise<FrameInfo | null> {
    return this.#inTime(async () => {
      const view = await this.#opening()
      const source = pageWorldSource({ kind: 'target', ...aim })
      return unlessGone(view, () => view.frameOf(source)).catch(() => null)
    })
  }

  #inTime<T>(work: () => Promise<T>): Promise<T> {
    const { hindrance } = this.#dialogs
    if (hindrance !== null) return Promise.reject(new BridgeError('page_busy', hindrance))
    return within(work(), PAGE_READ_TIMEOUT_MS, () => {
      const why = 'it may still be loading, or a dialog may be open'
      return new BridgeError('page_busy', `the page did not answer in time; ${why}`)
    })
  }

  async read(maxText: number, from = 0, asSeen = false): Promise<PageAnswer> {
    const request = { from, maxText, maxElements: MAX_ELEMENTS, asSeen }
    const read = await this.ask({ kind: 'snapshot', ...request }, this.#arrived())
    const [, ...subframes] = (await this.#opening()).frames()
    return pageAnswer(
      { ...read, url: plainAddress(read.url) },
      challengesFrom(
        subframes.map(({ url }) => url),
        read.frames,
      ),
    )
  }

  /** A page that still loads is read once it has come, or after a while as far as it has. */
  async #arrived(): Promise<void> {
    const arrived = Promise.all([this.#opening(), this.arriving]).then(() =>
      this.arrival.untilHere(),
    )
    await Promise.race([arrived, realPacing.sleep(ARRIVAL_MS)])
    // Nobody may take the page that was left for the one that it led to.
    if (this.arrival.isComing)
      throw new BridgeError('page_busy', 'the next page is still on its way; wait for it')
  }
}
