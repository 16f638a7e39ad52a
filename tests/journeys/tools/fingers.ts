import type { Page } from 'playwright-core'

/** As wide as a fingertip. */
const LEAST_HEIGHT = 40
const PRESSED =
  'button, summary, textarea, input:not([type=hidden]), [role=tab], [role=switch], [role=checkbox], [role=radio], [role=menuitem], [role=option]'

/**
 * What a person with a phone would miss: what reaches over the edge of the screen, what is too low to meet
 * with a finger, and what lies under something else. Marks within a sentence are as high as it.
 */
export async function fingerFaults(page: Page): Promise<readonly string[]> {
  return page.evaluate(
    ([pressed, least]) => {
      const name = (element: Element) =>
        `${element.className} "${(element.getAttribute('aria-label') ?? element.textContent ?? '').slice(0, 40)}"`
      /** In the middle of what can be seen of it. */
      const middleOf = (element: Element) => {
        const { left, right, top, bottom } = element.getBoundingClientRect()
        const x = (Math.max(left, 0) + Math.min(right, innerWidth)) / 2
        return [x, (top + bottom) / 2] as const
      }
      const answersAt = (element: Element, x: number, y: number) => {
        const hit = document.elementFromPoint(x, y)
        return hit !== null && (element.contains(hit) || hit.closest('label')?.contains(element))
      }
      /** What looks smaller may still answer all around itself. */
      const heightOf = (element: Element) => {
        const [x, y] = middleOf(element)
        let height = element.getBoundingClientRect().height < least ? 1 : least
        for (const step of [-1, 1]) {
          for (let at = y + step; height < least && answersAt(element, x, at); at += step) {
            height += 1
          }
        }
        return height
      }
      /** Whatever is put away, or below a dialog, is not meant to be pressed. */
      const isOffered = (element: Element) =>
        !element.matches(':disabled') &&
        element.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
        element.closest('[inert], [aria-hidden=true]') === null
      /** Names what takes the press, also once the element is scrolled to. */
      const coverOf = (element: Element) => {
        if (answersAt(element, ...middleOf(element)) || !isOffered(element)) return null
        element.scrollIntoView({ block: 'center' })
        const [x, y] = middleOf(element)
        return answersAt(element, x, y) ? null : document.elementFromPoint(x, y)
      }
      const faults: string[] = []
      const { scrollWidth } = document.documentElement
      if (scrollWidth > innerWidth) faults.push(`the page is ${scrollWidth} pixels wide`)
      for (const element of document.querySelectorAll(pressed)) {
        const { left, right, width } = element.getBoundingClientRect()
        const isText = element.closest('p, .prose, .doc-page') !== null
        if (width < 2 || isText) continue
        const cover = coverOf(element)
        if (cover) faults.push(`under ${name(cover)}: ${name(element)}`)
        if (!answersAt(element, ...middleOf(element))) continue
        if (left < -1 || right > innerWidth + 1) faults.push(`over the edge: ${name(element)}`)
        if (heightOf(element) >= least) continue
        // The edge of a list may have cut it.
        element.scrollIntoView({ block: 'center' })
        const height = heightOf(element)
        if (height < least) faults.push(`${Math.round(height)} high: ${name(element)}`)
      }
      return faults
    },
    [PRESSED, LEAST_HEIGHT] as const,
  )
}
