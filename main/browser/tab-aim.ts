import { BridgeError } from '../../shared/browser/contract'
import type { StepAim } from '../../shared/browser/page'
import type { StepRequest } from '../../shared/browser/steps'
import type { FrameInfo } from '../../shell/types'
import { aimOf } from './steps'
import { plainAddress, type TabPage } from './tab-page'

const originOf = (address: string) => URL.parse(address)?.origin

interface Told {
  readonly aim: string
  readonly page: string
  readonly frame: FrameInfo | null
}

/** What the agent's steps act on, and in which other page they may. */
export class TabAim {
  readonly #page: TabPage
  readonly #address: () => string
  /** What the agent, or its person, was told of for the step that comes. */
  #told: Told | null = null

  constructor(page: TabPage, address: () => string) {
    this.#page = page
    this.#address = address
  }

  async of(request: StepRequest): Promise<StepAim> {
    const aim = await aimOf((question) => this.#page.ask(question), request)
    const { url, on } = await this.#page.ask({ kind: 'aim', ...aim })
    const frame = on && (await this.#page.frameAt(aim))
    this.#told = { aim: JSON.stringify(aim), page: url, frame }
    const host = URL.parse(frame?.url ?? '')?.host ?? ''
    const isOther = host !== '' && host !== URL.parse(url)?.host
    return {
      url: plainAddress(url),
      on: on && { ...on, ...(frame && { is_frame: true }), ...(isOther && { site: host }) },
    }
  }

  /** The frame that a step means. None where it isn't the one any more that was told. */
  async frameFor(request: StepRequest): Promise<FrameInfo | null> {
    const aim = await aimOf((question) => this.#page.ask(question), request)
    const frame = await this.#page.frameAt(aim)
    const told = this.#told?.aim === JSON.stringify(aim) ? this.#told : null
    this.#told = null
    if (!told) return frame
    if (originOf(told.page) !== originOf(this.#address()))
      throw new BridgeError('stale_element', 'the page has gone on to another site; read it again')
    const isSame = frame?.frameId === told.frame?.frameId
    return isSame && originOf(frame?.url ?? '') === originOf(told.frame?.url ?? '') ? frame : null
  }
}
