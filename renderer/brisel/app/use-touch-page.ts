import { useEffect, useLayoutEffect } from 'react'
import { endAll } from '../../lib/end-all'
import { onEvent } from '../../lib/page/on-event'
import { isTouch } from '../../lib/page/touch'
import { letWayBackClose } from '../../ui'

const HEIGHT = '--screen-height'
/** Less than this goes when a browser shows its own bars. */
const LOWEST_KEYBOARD = 120

/**
 * What people expect wherever they touch the page: also a tablet has a way back and a keyboard over the page,
 * and a phone that lies on its side has the frame of a small window.
 */
export function useTouchPage(isPhone: boolean): void {
  const isActive = isPhone || isTouch()
  useScreenHeight(isActive)
  useEffect(() => (isActive ? letWayBackClose() : undefined), [isActive])
}

/**
 * Tells the style sheets what the keyboard leaves of the screen. Browsers lay it over the page, and
 * over the composer with it.
 */
function useScreenHeight(isActive: boolean): void {
  useLayoutEffect(() => {
    const { visualViewport } = window
    if (!isActive || !visualViewport) return
    const page = document.documentElement
    const measure = () => {
      // Whoever has enlarged the page sees less of it, but has no less of a screen.
      const height = Math.round(visualViewport.height * visualViewport.scale)
      page.style.setProperty(HEIGHT, `${height}px`)
      // No style sheet can tell that somebody writes in a frame.
      const place = document.activeElement instanceof HTMLIFrameElement ? 'frame' : 'page'
      if (window.innerHeight - height > LOWEST_KEYBOARD) page.dataset['keyboard'] = place
      else delete page.dataset['keyboard']
      // Some have also moved the page up by then, to show the field that now shows by itself.
      if (visualViewport.scale === 1) window.scrollTo(0, 0)
    }
    measure()
    const end = endAll([
      onEvent(visualViewport, 'resize', measure),
      onEvent(window, 'blur', measure),
      onEvent(window, 'focus', measure),
    ])
    return () => {
      end()
      page.style.removeProperty(HEIGHT)
      page.removeAttribute('data-keyboard')
    }
  }, [isActive])
}
