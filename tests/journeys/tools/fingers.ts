import type { Page } from 'playwright-core'

/** As wide as a fingertip. */
const LEAST_HEIGHT = 40
const PRESSED =
  'button, summary, textarea, input:not([type=hidden]), [role=tab], [role=switch], [role=checkbox], [role=radio], [role=menuitem], [role=option]'

/**
 * What a person with a phone would miss: what reaches over the edge of the screen, and what is too low to
 * meet with a finger. Marks within a sentence are as high as it.
 */
export async function fingerFaults(page: Page): Promise<readonly string[]> {
  return page.evaluate(
    ([pressed, least]) => {
      const name = (element: Element) =>
        `${element.className} "${(element.getAttribute('aria-label') ?? element.textContent ?? '').slice(0, 40)}"`
      const answersAt = (element: Element, x: number, y: number) => {
        const hit = document.elementFromPoint(x, y)
        return hit !== null && (element.contains(hit) || hit.closest('label')?.contains(element))
      }
      const faults: string[] = []
      const { scrollWidth } = document.documentElement
      if (scrollWidth > innerWidth) faults.push(`the page is ${scrollWidth} pixels wide`)
      for (const element of document.querySelectorAll(pressed)) {
        const { left, right, top, bottom, width } = element.getBoundingClientRect()
        const [x, y] = [(Math.max(left, 0) + Math.min(right, innerWidth)) / 2, (top + bottom) / 2]
        if (width < 2 || element.closest('p, .prose, .doc-page') || !answersAt(element, x, y)) {
          continue
        }
        if (left < -1 || right > innerWidth + 1) faults.push(`over the edge: ${name(element)}`)
        // What looks smaller may still answer all around itself.
        let height = bottom - top < least ? 1 : least
        for (const step of [-1, 1]) {
          for (let at = y + step; height < least && answersAt(element, x, at); at += step) {
            height += 1
          }
        }
        if (height < least) faults.push(`${Math.round(height)} high: ${name(element)}`)
      }
      return faults
    },
    [PRESSED, LEAST_HEIGHT] as const,
  )
}
