import { useEffect, useState } from 'react'
import type { AnchorRectangle } from '../overlay/anchor'
import { TooltipPopup } from './Tooltip'

const RESTS_MS = 500

/** At something higher than this, the tooltip would be far from where the person looks. */
const TALL = 96

interface Title {
  readonly element: Element
  readonly text: string
}

interface ShownTitle {
  readonly text: string
  readonly anchor: Element | AnchorRectangle
}

/** Shows titles as tooltips of the kit, all over the page. The browser would draw a box of its own. */
export function TitleTooltips() {
  const [shown, show] = useState<ShownTitle | null>(null)
  useEffect(() => watchTitles(show), [])
  return shown && <TooltipPopup anchor={shown.anchor}>{shown.text}</TooltipPopup>
}

/** An element has no title while the pointer is on it, or the browser would show that too. */
function watchTitles(show: (title: ShownTitle | null) => void): () => void {
  let title: Title | null = null
  let pointer: AnchorRectangle = { x: 0, y: 0 }
  let timer: ReturnType<typeof setTimeout> | undefined
  const hide = () => {
    clearTimeout(timer)
    show(null)
  }
  const leave = () => {
    hide()
    if (title && !title.element.hasAttribute('title')) {
      title.element.setAttribute('title', title.text)
    }
    title = null
  }
  const move = ({ clientX, clientY }: PointerEvent) => {
    pointer = { x: clientX, y: clientY, height: 12 }
  }
  const rest = ({ element, text }: Title) => {
    const isTall = element.getBoundingClientRect().height > TALL
    show({ text, anchor: isTall ? pointer : element })
  }
  const enter = ({ target }: Event) => {
    if (!(target instanceof Element)) return
    // The title of a frame is its name, for those who hear the page.
    if (target instanceof HTMLIFrameElement) return leave()
    const element = target.closest('[title]')
    const isInside = title?.element.contains(target) && !title.element.contains(element)
    if (isInside) return
    leave()
    const text = element?.getAttribute('title')
    if (!element || !text) return
    title = { element, text }
    element.removeAttribute('title')
    if (!isReadAlready(title)) timer = setTimeout(rest, RESTS_MS, title)
  }
  const page = document.documentElement
  const watched = { pointerover: enter, pointerleave: leave, pointerdown: hide, keydown: hide }
  for (const [event, listener] of Object.entries(watched)) page.addEventListener(event, listener)
  page.addEventListener('pointermove', move, { passive: true })
  return () => {
    leave()
    page.removeEventListener('pointermove', move)
    for (const [event, listener] of Object.entries(watched)) {
      page.removeEventListener(event, listener)
    }
  }
}

/** Many titles only repeat a text that may be cut. */
const isReadAlready = ({ element, text }: Title): boolean =>
  element.textContent?.trim() === text.trim() &&
  [element, ...element.querySelectorAll('*')].every((part) => part.scrollWidth <= part.clientWidth)
