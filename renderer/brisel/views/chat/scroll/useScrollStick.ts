import { useMemo, useRef, useState, type RefObject } from 'react'

const NEAR = 96
const FAR = 400
const ABOVE_TURN = 24

export interface AnchorMeasures {
  /** Of the turn, within the content. */
  readonly turnTop: number
  /** Of the content without the space that was reserved. */
  readonly baseHeight: number
  readonly clientHeight: number
}

/** Where to scroll so that a turn stands at the top, and how much space that needs below it. */
export function anchorTarget({ turnTop, baseHeight, clientHeight }: AnchorMeasures) {
  const target = Math.max(0, turnTop - ABOVE_TURN)
  return { target, reserve: Math.max(0, Math.ceil(target + clientHeight - baseHeight)) }
}

interface Anchor {
  readonly turn: Element
  /** How many turns there were with it. */
  readonly turns: number
  readonly target: number
  readonly behavior: ScrollBehavior
  /** The person has not scrolled away from it. */
  readonly isActive: boolean
}

const turnsIn = (box: Element | null): readonly Element[] => [
  ...(box?.querySelectorAll('[data-turn-id]') ?? []),
]

interface View {
  readonly isAtBottom: boolean
  readonly isFar: boolean
}

/** Moves the transcript of one scroll box. What it shows of that is told to `show`. */
class Stick {
  readonly scrollRef: RefObject<HTMLDivElement | null>
  readonly reserveRef: RefObject<HTMLDivElement | null> = { current: null }
  readonly #show: (view: View) => void
  #view: View = { isAtBottom: true, isFar: false }
  #stuck = true
  #selecting = false
  #anchor: Anchor | null = null
  #revealed: Element | null = null
  #lastTop = 0
  #reserve = 0

  constructor(scrollRef: RefObject<HTMLDivElement | null>, show: (view: View) => void) {
    this.scrollRef = scrollRef
    this.#show = show
  }

  readonly isStuck = (): boolean => this.#stuck && !this.#anchor?.isActive

  readonly onScroll = (): void => {
    const box = this.scrollRef.current
    if (!box) return
    const gap = this.#gap(box)
    const isNear = gap < NEAR
    if (this.#anchor?.isActive) this.#see({ isAtBottom: isNear })
    else if (isNear && !this.#selecting) this.#stick(true)
    else if (box.scrollTop < this.#lastTop) this.#stick(false)
    this.#lastTop = box.scrollTop
    this.#see({ isFar: this.#isFar(box) })
  }
  readonly onWheel = ({ deltaY }: { readonly deltaY: number }): void => {
    if (deltaY < 0) {
      this.releaseAnchor()
      this.#stick(false)
    } else if (this.#reserve === 0) this.releaseAnchor()
  }
  /** The person moves: the turn that was sent need not stay where it is. */
  readonly releaseAnchor = (): void => {
    if (this.#anchor) this.#anchor = { ...this.#anchor, isActive: false }
  }
  readonly pause = (): void => {
    this.releaseAnchor()
    this.#stuck = false
  }
  readonly setSelecting = (selecting: boolean): void => {
    this.#selecting = selecting
    if (selecting) this.pause()
  }

  readonly scrollToBottom = (behavior: ScrollBehavior = 'auto'): void => {
    const box = this.scrollRef.current
    if (!box) return
    this.#anchor = null
    this.#setReserve(0)
    this.#stick(true)
    this.#see({ isFar: false })
    this.#scrollTo(box, box.scrollHeight, behavior)
  }
  readonly follow = (): void => {
    if (this.isStuck()) this.scrollToBottom()
  }
  /** Puts the turn that was sent last at the top, even while there is little below it. */
  readonly anchorLastTurn = (behavior: ScrollBehavior = 'smooth'): void => {
    const box = this.scrollRef.current
    const turns = turnsIn(box)
    const turn = turns.at(-1)
    if (!box || !turn) return this.scrollToBottom()
    const turnTop =
      turn.getBoundingClientRect().top - box.getBoundingClientRect().top + box.scrollTop
    const { target, reserve } = anchorTarget({ turnTop, ...this.#measure(box) })
    this.#anchor = { turn, turns: turns.length, target, behavior, isActive: true }
    this.#stuck = false
    this.#setReserve(reserve)
    this.#see({ isAtBottom: true })
    this.#scrollTo(box, target, behavior)
  }
  /** Keeps a part of the content on the screen, unless the person has scrolled away. */
  readonly reveal = (part: Element | null): void => {
    this.#revealed = part
    this.#showRevealed()
  }
  /** Keeps a transcript's place while messages come in above. */
  readonly moveBy = (delta: number): void => {
    const box = this.scrollRef.current
    if (!box) return
    // From where the person saw it: the browser may have moved it already.
    box.scrollTop = this.#lastTop + delta
    this.#lastTop = box.scrollTop
  }
  /** After each change of the content's height. */
  readonly updateReserve = (): void => {
    const box = this.scrollRef.current
    if (!box) return
    this.#checkAnchor(box)
    const anchor = this.#anchor
    if (anchor) {
      const before = this.#reserve
      const turnTop = anchor.target + ABOVE_TURN
      const { reserve } = anchorTarget({ turnTop, ...this.#measure(box) })
      this.#setReserve(reserve)
      if (anchor.isActive && reserve > before) this.#scrollTo(box, anchor.target, anchor.behavior)
      if (reserve === 0 && !anchor.isActive) this.#anchor = null
    }
    this.#showRevealed()
    if (!this.#stuck) this.#see({ isAtBottom: this.#gap(box) < NEAR })
    this.#see({ isFar: this.#isFar(box) })
  }

  /** The turn may have been deleted, or drawn anew under the id that the server gave it. */
  #checkAnchor(box: HTMLElement): void {
    const anchor = this.#anchor
    if (!anchor || anchor.turn.isConnected) return
    const turns = turnsIn(box)
    const turn = turns.at(-1)
    this.#anchor = turn && turns.length >= anchor.turns ? { ...anchor, turn } : null
    if (!this.#anchor) this.#setReserve(0)
  }
  #showRevealed(): void {
    if (this.#stuck || this.#anchor?.isActive) this.#revealed?.scrollIntoView({ block: 'nearest' })
  }
  #stick(stuck: boolean): void {
    this.#stuck = stuck
    this.#see({ isAtBottom: stuck })
  }
  #see(change: Partial<View>): void {
    const next = { ...this.#view, ...change }
    const isSame = next.isAtBottom === this.#view.isAtBottom && next.isFar === this.#view.isFar
    this.#view = next
    if (!isSame) this.#show(next)
  }
  #gap(box: HTMLElement): number {
    return box.scrollHeight - box.scrollTop - box.clientHeight
  }
  #isFar(box: HTMLElement): boolean {
    return this.#gap(box) > Math.max(FAR, box.clientHeight)
  }
  #measure({ scrollHeight, clientHeight }: HTMLElement) {
    return { baseHeight: scrollHeight - this.#reserve, clientHeight }
  }
  #setReserve(height: number): void {
    if (height === this.#reserve) return
    this.#reserve = height
    this.reserveRef.current?.style.setProperty('height', `${height}px`)
  }
  #scrollTo(box: HTMLElement, top: number, behavior: ScrollBehavior): void {
    if (behavior === 'auto') box.scrollTop = top
    else box.scrollTo({ top, behavior })
    this.#lastTop = box.scrollTop
  }
}

export type ScrollStick = Stick & View

/** Keeps a transcript at its end while the person is there, and lets them read in peace otherwise. */
export function useScrollStick(given?: RefObject<HTMLDivElement | null>): ScrollStick {
  const own = useRef<HTMLDivElement>(null)
  const [view, show] = useState<View>({ isAtBottom: true, isFar: false })
  const [stick] = useState(() => new Stick(given ?? own, show))
  return useMemo(() => Object.assign(Object.create(stick) as Stick, view), [stick, view])
}
