import { useState, type RefObject } from 'react'
import { createStore } from '../../../../lib/store'

const NEAR = 96
const FAR = 400
const ABOVE_TURN = 24
const ABOVE_REVEALED = 8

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
  /** Where the view was put for it. */
  readonly top: number
  readonly behavior: ScrollBehavior
  /** The view has come there: a smooth way takes its time. */
  readonly hasArrived: boolean
  /** The person has not scrolled away from it. */
  readonly isActive: boolean
}

const turnsIn = (box: Element | null): readonly Element[] => [
  ...(box?.querySelectorAll('[data-turn-id]') ?? []),
]

type Edge = 'top' | 'bottom'

/** Where an edge of a part of the content lies within it. */
const edgeWithin = (box: Element, part: Element, edge: Edge): number =>
  Math.round(part.getBoundingClientRect()[edge] - box.getBoundingClientRect().top + box.scrollTop)

const isAt = ({ scrollTop }: Element, top: number): boolean => Math.abs(scrollTop - top) <= 1

interface View {
  readonly isAtBottom: boolean
  readonly isFar: boolean
}

/** Moves the transcript of one scroll box. */
export class ScrollStick {
  readonly scrollRef: RefObject<HTMLDivElement | null> = { current: null }
  readonly reserveRef: RefObject<HTMLDivElement | null> = { current: null }
  readonly view = createStore<View>({ isAtBottom: true, isFar: false })
  #stuck = true
  #selecting = false
  #anchor: Anchor | null = null
  #revealed: { readonly part: Element; readonly from: Edge } | null = null
  #lastTop = 0
  #lastHeight = 0
  #reserve = 0

  readonly isStuck = (): boolean => this.#stuck && !this.#anchor?.isActive

  readonly onScroll = (): void => {
    const box = this.scrollRef.current
    if (!box) return
    this.#watchAnchor(box)
    const isNear = this.#gap(box) < NEAR
    if (this.#anchor?.isActive) this.#see({ isAtBottom: isNear })
    else if (isNear && !this.#selecting) this.#stick(true)
    else if (box.scrollTop < this.#lastTop) this.#stick(false)
    this.#lastTop = box.scrollTop
    this.#lastHeight = box.scrollHeight
    this.#see({ isFar: this.#isFar(box) })
  }
  /** Where the turn moved on the way, the browser may still have gone to its first place. */
  readonly onScrollEnd = (): void => {
    const box = this.scrollRef.current
    const anchor = this.#anchor
    if (box && anchor?.isActive && !anchor.hasArrived) this.#scrollTo(box, anchor.top, 'auto')
  }
  readonly onWheel = ({ deltaY }: { readonly deltaY: number }): void => {
    if (deltaY < 0) {
      this.releaseAnchor()
      this.#stick(false)
    } else if (this.#reserve === 0) this.releaseAnchor()
  }
  /** The person moves: the turn that was sent need not stay where it is. */
  readonly releaseAnchor = (): void => {
    if (this.#anchor) this.#setAnchor({ ...this.#anchor, isActive: false })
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
    this.#setAnchor(null)
    this.#setReserve(0)
    this.#stick(true)
    this.#see({ isFar: false })
    this.#scrollTo(box, box.scrollHeight, behavior)
  }
  readonly follow = (): void => {
    const box = this.scrollRef.current
    // Whoever sees the end, with reserved space below it, needs no other place.
    const seesEnd = box && this.#reserve > 0 && this.#endTop(box) <= box.scrollTop
    if (this.isStuck() && !seesEnd) this.scrollToBottom()
  }
  /** Puts the turn that was sent last at the top, even while there is little below it. */
  readonly anchorLastTurn = (behavior: ScrollBehavior = 'smooth'): void => {
    const box = this.scrollRef.current
    const turns = turnsIn(box)
    const turn = turns.at(-1)
    if (!box || !turn) return this.scrollToBottom()
    const { target, reserve } = this.#aimAt(box, turn)
    // No scroll event tells of that: the first turn of all stands at the top already.
    const state = { hasArrived: isAt(box, target), isActive: true }
    this.#setAnchor({ turn, turns: turns.length, top: target, behavior, ...state })
    this.#revealed = null
    this.#stuck = false
    this.#setReserve(reserve)
    this.#see({ isAtBottom: true })
    this.#scrollTo(box, target, behavior)
  }
  /**
   * Shows a part of the content and what comes after it, up to where the part, or its end, stands at
   * the top. Whoever has scrolled away stays there.
   */
  readonly reveal = (part: Element, from: Edge = 'top'): void => {
    this.#revealed = { part, from }
    if (this.scrollRef.current) this.#holdAnchor(this.scrollRef.current)
  }
  /** Whether the end of a part lies below what is seen, or will be once the view has come to its place. */
  readonly endsBelow = (part: Element): boolean => {
    const box = this.scrollRef.current
    if (!box) return false
    const top = this.#anchor?.isActive ? this.#anchor.top : box.scrollTop
    const seen = box.clientHeight - parseFloat(getComputedStyle(box).paddingBottom)
    return edgeWithin(box, part, 'bottom') > top + seen
  }
  /** Keeps a transcript's place while messages come in above. */
  readonly moveBy = (delta: number): void => {
    const box = this.scrollRef.current
    if (!box || delta === 0) return
    // From where the person saw it: the browser may have moved it already.
    box.scrollTop = this.#lastTop + delta
    this.#lastTop = box.scrollTop
  }
  /** After each change of the content's height. */
  readonly updateReserve = (): void => {
    const box = this.scrollRef.current
    if (!box) return
    this.#holdAnchor(box)
    if (!this.#stuck) this.#see({ isAtBottom: this.#gap(box) < NEAR })
    this.#see({ isFar: this.#isFar(box) })
  }

  #setAnchor(anchor: Anchor | null): void {
    const held = this.#anchor?.isActive === true
    const holds = anchor?.isActive === true
    this.#anchor = anchor
    // The browser must not hold what is on the screen while the turn is held.
    if (held !== holds) {
      this.scrollRef.current?.style.setProperty('overflow-anchor', holds ? 'none' : '')
    }
  }
  /** The turn may have been deleted, or drawn anew under the id that the server gave it. */
  #checkAnchor(box: HTMLElement): void {
    const anchor = this.#anchor
    if (!anchor || anchor.turn.isConnected) return
    const turns = turnsIn(box)
    const turn = turns.at(-1)
    this.#setAnchor(turn && turns.length >= anchor.turns ? { ...anchor, turn } : null)
    if (!this.#anchor) this.#setReserve(0)
  }
  /**
   * Something else may move the view away: a tick of the map, or the focus. At the end of the content
   * it only went back with what has folded.
   */
  #watchAnchor(box: HTMLElement): void {
    const anchor = this.#anchor
    if (!anchor?.isActive) return
    if (isAt(box, anchor.top)) this.#anchor = { ...anchor, hasArrived: true }
    else if (anchor.hasArrived && box.scrollTop < anchor.top && this.#gap(box) > 1) {
      if (this.#isRearranged(box)) this.#scrollTo(box, anchor.top, 'auto')
      else this.releaseAnchor()
    }
  }
  /** An answer that gets its last form can be too short for a moment. The focus of the keyboard moves the view. */
  #isRearranged(box: HTMLElement): boolean {
    return box.scrollHeight !== this.#lastHeight && !box.querySelector(':focus-visible')
  }
  /** What stands above the turn may have folded since, or have got its true height. */
  #holdAnchor(box: HTMLElement): void {
    this.#checkAnchor(box)
    const anchor = this.#anchor
    if (!anchor) return
    const before = this.#reserve
    // Nobody has scrolled since: the content was too short for the place.
    const isPushed = anchor.hasArrived && box.scrollTop < this.#lastTop
    const { target, reserve } = this.#aimAt(box, anchor.turn)
    this.#setReserve(reserve)
    const top = Math.max(target, this.#revealTop(box))
    if (anchor.isActive && (top !== anchor.top || reserve > before || isPushed)) {
      this.#scrollTo(box, top, anchor.hasArrived ? 'auto' : anchor.behavior)
    }
    this.#lastHeight = box.scrollHeight
    this.#setAnchor(reserve === 0 && !anchor.isActive ? null : { ...anchor, top })
  }
  #revealTop(box: HTMLElement): number {
    if (!this.#revealed?.part.isConnected) return 0
    const { part, from } = this.#revealed
    return Math.min(this.#endTop(box), edgeWithin(box, part, from) - ABOVE_REVEALED)
  }
  /** Where the end of the content stands at the end of the view. */
  #endTop({ scrollHeight, clientHeight }: HTMLElement): number {
    return scrollHeight - this.#reserve - clientHeight
  }
  #stick(stuck: boolean): void {
    this.#stuck = stuck
    this.#see({ isAtBottom: stuck })
  }
  #see(change: Partial<View>): void {
    const before = this.view.get()
    const next = { ...before, ...change }
    const isSame = next.isAtBottom === before.isAtBottom && next.isFar === before.isFar
    if (!isSame) this.view.set(next)
  }
  #gap(box: HTMLElement): number {
    return box.scrollHeight - box.scrollTop - box.clientHeight
  }
  #isFar(box: HTMLElement): boolean {
    return this.#gap(box) > Math.max(FAR, box.clientHeight)
  }
  #aimAt(box: HTMLElement, turn: Element) {
    const turnTop = edgeWithin(box, turn, 'top')
    const { clientHeight } = box
    return anchorTarget({ turnTop, baseHeight: this.#baseHeight(box), clientHeight })
  }
  #baseHeight(box: HTMLElement): number {
    const { scrollHeight, clientHeight } = box
    const end = this.reserveRef.current
    if (!end || scrollHeight > clientHeight) return scrollHeight - this.#reserve
    // A box that isn't full tells its own height, not the content's.
    return edgeWithin(box, end, 'top') + parseFloat(getComputedStyle(box).paddingBottom)
  }
  #setReserve(height: number): void {
    if (height === this.#reserve) return
    this.#reserve = height
    this.reserveRef.current?.style.setProperty('height', `${height}px`)
  }
  #scrollTo(box: HTMLElement, top: number, behavior: ScrollBehavior): void {
    if (behavior === 'smooth') {
      // Only the last screen of the way is seen: past a long conversation it would take seconds.
      const { scrollTop: from, clientHeight: screen } = box
      const start = Math.min(Math.max(from, top - screen), top + screen)
      // To stay is a move, too, and would end one that is under way for good.
      if (start !== from) box.scrollTop = start
      box.scrollTo({ top, behavior })
    } else box.scrollTop = top
    this.#lastTop = box.scrollTop
  }
}

/** Keeps a transcript at its end while the person is there, and lets them read in peace otherwise. */
export const useScrollStick = (): ScrollStick => useState(() => new ScrollStick())[0]
