import { useEffect, useState } from 'react'
import { TooltipPopup } from './Tooltip'

const RESTS_MS = 500

interface Title {
  readonly element: Element
  readonly text: string
}

/** Shows titles as tooltips of the kit, all over the page. The browser would draw a box of its own. */
export function TitleTooltips() {
  const [shown, show] = useState<Title | null>(null)
  useEffect(() => watchTitles(show), [])
  return shown && <TooltipPopup anchor={shown.element}>{shown.text}</TooltipPopup>
}

/** An element has no title while the pointer is on it, or the browser would show that too. */
function watchTitles(show: (title: Title | null) => void): () => void {
  let title: Title | null = null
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
  const enter = ({ target }: Event) => {
    if (!(target instanceof Element)) return
    const element = target.closest('[title]')
    const isInside = title?.element.contains(target) && !title.element.contains(element)
    if (isInside) return
    leave()
    const text = element?.getAttribute('title')
    if (!element || !text) return
    title = { element, text }
    element.removeAttribute('title')
    if (!isReadAlready(title)) timer = setTimeout(show, RESTS_MS, title)
  }
  const page = document.documentElement
  const watched = { pointerover: enter, pointerleave: leave, pointerdown: hide, keydown: hide }
  for (const [event, listener] of Object.entries(watched)) page.addEventListener(event, listener)
  return () => {
    leave()
    for (const [event, listener] of Object.entries(watched)) {
      page.removeEventListener(event, listener)
    }
  }
}

/** Many titles only repeat a text that may be cut. */
const isReadAlready = ({ element, text }: Title): boolean =>
  element.textContent?.trim() === text.trim() &&
  [element, ...element.querySelectorAll('*')].every((part) => part.scrollWidth <= part.clientWidth)
