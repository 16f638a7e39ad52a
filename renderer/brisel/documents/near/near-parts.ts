import { flushSync } from 'react-dom'

/** A long page is drawn so far beyond the edges of the window: a quick hand still finds it there. */
const MARGIN = 1

interface Part {
  /** @param height what a part takes that is not drawn any more */
  readonly draw: (isDrawn: boolean, height?: number) => void
  isDrawn: boolean
}

const parts = new Map<Element, Part>()
const observers = new WeakMap<Element, IntersectionObserver>()
/** They have left the window, and something keeps them. */
const kept = new Set<Element>()

/** What is written in, or selected, stays what it is: a new element would have neither caret nor selection. */
function isInUse(element: Element): boolean {
  const selection = getSelection()
  const ends = [document.activeElement, selection?.anchorNode, selection?.focusNode]
  return ends.some((node) => node !== document.body && element.contains(node ?? null))
}

function draw(element: Element, isDrawn: boolean): void {
  const part = parts.get(element)
  if (!part || part.isDrawn === isDrawn) return
  part.isDrawn = isDrawn
  part.draw(isDrawn, isDrawn ? undefined : element.getBoundingClientRect().height)
}

/** Near the window, but not in it. Each is drawn by itself, so that a far jump is no long wait. */
const next = new Set<Element>()

function drawNext(): void {
  const [element] = next
  if (!element) return
  next.delete(element)
  draw(element, true)
  if (next.size > 0) setTimeout(drawNext)
}

function drawSoon(element: Element): void {
  if (parts.get(element)?.isDrawn) return
  if (next.size === 0) setTimeout(drawNext)
  next.add(element)
}

function take(entries: readonly IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of entries) {
    if (isIntersecting) {
      kept.delete(target)
      if (isInWindow(target)) draw(target, true)
      else drawSoon(target)
      continue
    }
    next.delete(target)
    if (parts.get(target)?.isDrawn) kept.add(target)
  }
  for (const element of kept) {
    if (isInUse(element)) continue
    kept.delete(element)
    draw(element, false)
  }
}

function observerFor(view: Element): IntersectionObserver {
  const known = observers.get(view)
  if (known) return known
  const rootMargin = `${MARGIN * 100}% 0px`
  const observer = new IntersectionObserver(take, { root: view, rootMargin })
  observers.set(view, observer)
  return observer
}

const viewOf = (element: Element): Element =>
  element.closest('.doc-scroll') ?? document.documentElement

function isInWindow(element: Element): boolean {
  const [box, view] = [element, viewOf(element)].map((one) => one.getBoundingClientRect())
  return !box || !view || (box.bottom >= view.top && box.top <= view.bottom)
}

/**
 * Tells a part of a long page when to be drawn, and when to rest, until the answer is called. What
 * stands in the window when it comes is drawn before anybody sees it.
 */
export function watchPart(element: Element, drawPart: Part['draw'], isDrawn = false): () => void {
  const observer = observerFor(viewOf(element))
  parts.set(element, { draw: drawPart, isDrawn })
  if (isInWindow(element)) draw(element, true)
  observer.observe(element)
  return () => {
    observer.unobserve(element)
    parts.delete(element)
    kept.delete(element)
    next.delete(element)
  }
}

function drawAround(elements: readonly Element[]): void {
  const resting = elements.flatMap((element) => element.closest('[data-resting]') ?? [])
  if (resting.length > 0) flushSync(() => resting.forEach((part) => draw(part, true)))
}

/** Far from the window many groups rest as one, which is parted first. */
const MOST_STEPS = 3

/** What is found once all around it is drawn. */
export function drawnElement<Found extends Element>(find: () => Found | null): Found | null {
  let found = find()
  for (let step = 0; found?.closest('[data-resting]') && step < MOST_STEPS; step += 1) {
    drawAround([found])
    found = find()
  }
  return found
}
