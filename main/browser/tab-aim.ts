import type { StepAim } from '../../shared/browser/page'
import type { StepRequest } from '../../shared/browser/steps'
import type { FrameInfo } from '../../shell/types'
import { aimOf } from './steps'
import { plainAddress, type TabPage } from './tab-page'

const siteOf = (frame: FrameInfo | null) => URL.parse(frame?.url ?? '')

/** What the agent's steps act on, and in which other page they may. */
export class TabAim {
  readonly #page: TabPage
  /** The frame that the agent, or its person, was told of for the step that comes. */
  #told: { readonly aim: string; readonly frame: FrameInfo | null } | null = null

  constructor(page: TabPage) {
    this.#page = page
  }

  async of(request: StepRequest): Promise<StepAim> {
    const aim = await aimOf((question) => this.#page.ask(question), request)
    const { url, on } = await this.#page.ask({ kind: 'aim', ...aim })
    const frame = on && (await this.#page.frameAt(aim))
    this.#told = { aim: JSON.stringify(aim), frame }
    const address = siteOf(frame)
    const isOther = address !== null && address.host !== '' && address.host !== URL.parse(url)?.host
    return {
      url: plainAddress(url),
      on: on && {
        ...on,
        ...(frame && { is_frame: true }),
        ...(isOther && { site: address.host }),
      },
    }
  }

  /** Null also where it isn't the frame any more that was told. */
  async frameFor(request: StepRequest): Promise<FrameInfo | null> {
    const aim = await aimOf((question) => this.#page.ask(question), request)
    const frame = await this.#page.frameAt(aim)
    const told = this.#told?.aim === JSON.stringify(aim) ? this.#told.frame : frame
    this.#told = null
    const isSame =
      frame?.frameId === told?.frameId && siteOf(frame)?.origin === siteOf(told)?.origin
    return isSame ? frame : null
  }
}
