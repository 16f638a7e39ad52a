import { useEffect } from 'react'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'

const NOT_TYPED_IN =
  /^(?:button|submit|reset|image|file|checkbox|radio|range|color|date|time|datetime-local|month|week)$/
const LOCKED = 'width=device-width, initial-scale=1, maximum-scale=1, user-scalable=no'

const takesText = (target: EventTarget | null): boolean =>
  target instanceof HTMLInputElement
    ? !NOT_TYPED_IN.test(target.type)
    : target instanceof HTMLElement &&
      (target.matches('textarea, select') || target.isContentEditable)

/** Phones enlarge the page for whoever begins to write in it, and leave it so. */
export function useViewportZoomLock(): void {
  useEffect(() => {
    const viewport = document.querySelector<HTMLMetaElement>('meta[name=viewport]')
    if (!viewport) return
    const own = viewport.content
    const cover = /viewport-fit\s*=\s*cover/.test(own) ? ', viewport-fit=cover' : ''
    let timer = 0
    const unlock = () => {
      viewport.content = own
    }
    const onFocus = ({ target }: FocusEvent) => {
      if (!takesText(target)) return
      clearTimeout(timer)
      viewport.content = LOCKED + cover
    }
    const onBlur = ({ target }: FocusEvent) => {
      if (takesText(target)) timer = window.setTimeout(unlock)
    }
    return endAll([
      onEvent(document, 'focusin', onFocus),
      onEvent(document, 'focusout', onBlur),
      () => clearTimeout(timer),
      unlock,
    ])
  }, [])
}
