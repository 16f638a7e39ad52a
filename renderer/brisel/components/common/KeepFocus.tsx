import { useEffect } from 'react'
import { canHaveFocus, tabStops } from '../../../ui'

/** Whoever takes the focus away and moves it on by themselves has done so by then. */
const SETTLED_AFTER_MS = 50
const LONGEST_WAY_BACK = 4

/** The focus never leaves one of these for another by itself. */
const REGION = 'main, aside, nav, dialog, [role="dialog"]'
const FLOATING = '[data-base-ui-portal]'

/** Where an element stands in each one that is around it. */
interface Place {
  readonly element: HTMLElement
  readonly levels: readonly { readonly around: Element; readonly index: number }[]
}

function placeOf(element: HTMLElement): Place {
  const levels: Place['levels'][number][] = []
  for (let inside: Element = element; inside.parentElement; inside = inside.parentElement) {
    const around = inside.parentElement
    levels.push({ around, index: [...around.children].indexOf(inside) })
  }
  return { element, levels }
}

/** What stands at a place now, then what follows it, then what is before it. */
function firstStopAt({ around, index }: Place['levels'][number]): HTMLElement | undefined {
  const children = [...around.children]
  const nearest = [...children.slice(index), ...children.slice(0, index).toReversed()]
  for (const child of nearest) {
    const [first] = tabStops(child)
    if (first) return first
  }
  return undefined
}

/** A place that can't be pressed: a region, or a part of it. */
function focusPlace(place: HTMLElement): void {
  if (!place.hasAttribute('tabindex')) {
    place.tabIndex = -1
    place.dataset['heldFocus'] = ''
    const letGo = () => {
      place.removeAttribute('tabindex')
      delete place.dataset['heldFocus']
    }
    place.addEventListener('blur', letGo, { once: true })
  }
  place.focus({ preventScroll: true })
}

/** A button that is disabled while its work goes on gets the focus back from where it waits. */
function returnWhenEnabled(lost: HTMLElement, region: HTMLElement): void {
  const changes = new MutationObserver(() => canHaveFocus(lost) && lost.focus())
  changes.observe(lost, { attributeFilter: ['disabled'] })
  region.addEventListener('blur', () => changes.disconnect(), { once: true })
}

/** The button that brings back what another has put away carries the same `data-twin`. */
function twinOf({ dataset }: HTMLElement): HTMLElement | undefined {
  if (!dataset['twin']) return undefined
  return [...document.querySelectorAll<HTMLElement>('[data-twin]')].find(
    (other) => other.dataset['twin'] === dataset['twin'] && canHaveFocus(other),
  )
}

const WRITTEN_IN = 'textarea, [contenteditable]'

/**
 * Goes on beside what went. What is only disabled may have a button beside it that nobody meant, and
 * whoever was writing may write on: a space would press that button.
 * Answers whether anything is left there.
 */
function goOn({ element, levels }: Place): boolean {
  const left = levels.filter(({ around }) => around.isConnected)
  const region = left[0]?.around.closest<HTMLElement>(REGION)
  const within = left.filter(({ around }) => region?.contains(around))
  const isDisabled = element.matches(':disabled')
  const isWriting = element.matches(WRITTEN_IN)
  const mayPress = !isDisabled && !isWriting
  const next = twinOf(element) ?? (mayPress ? within.map(firstStopAt).find(Boolean) : undefined)
  const around = isWriting ? within[0]?.around : region
  if (next) next.focus()
  else if (around instanceof HTMLElement) focusPlace(around)
  if (region && isDisabled) returnWhenEnabled(element, region)
  return Boolean(next ?? region)
}

function watch(): () => void {
  let isByKey = true
  /** From where menus and dialogs were opened, the last one first. */
  let wayBack: readonly Place[] = []
  const returnTo = (place: Place): boolean => {
    if (!canHaveFocus(place.element)) return goOn(place)
    place.element.focus()
    return true
  }
  const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
    if (!(target instanceof HTMLElement)) return
    if (relatedTarget instanceof Element) {
      const isOpening = !target.closest(FLOATING)?.contains(relatedTarget)
      if (isOpening && relatedTarget.closest(FLOATING)) {
        wayBack = [placeOf(target), ...wayBack].slice(0, LONGEST_WAY_BACK)
      }
      return
    }
    if (!isByKey) return
    const place = placeOf(target)
    const wasTaken = !canHaveFocus(target)
    setTimeout(() => {
      const now = document.activeElement
      // A dialog takes the focus itself when it loses it.
      const isNowhere = now === document.body || place.levels.some(({ around }) => around === now)
      if (!isNowhere || (canHaveFocus(target) && !wasTaken)) return
      if (!returnTo(place)) wayBack.some(returnTo)
    }, SETTLED_AFTER_MS)
  }
  const ended = new AbortController()
  const options = { capture: true, signal: ended.signal }
  window.addEventListener('keydown', () => (isByKey = true), options)
  window.addEventListener('pointerdown', () => (isByKey = false), options)
  // A screen reader presses as a mouse does, but counts no clicks.
  window.addEventListener('mousedown', ({ detail }) => (isByKey ||= detail === 0), options)
  window.addEventListener('focusout', onFocusOut, options)
  return () => ended.abort()
}

/**
 * Once on each page. Those who work by keys stay where they are when what has the focus is deleted or
 * put away: they go on with its neighbour. The browser would leave them without any place.
 */
export function KeepFocus() {
  useEffect(watch, [])
  return null
}
