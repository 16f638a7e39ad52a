import { clip, ID_STEP, LIMITS } from '../../../shared/web-page/preview-view'

/** Controls that a click works. That something takes the focus says nothing: texts do, too. */
const CONTROLS =
  'a[href], button, summary, label, select, [role=button], [role=tab], [role=link], [role=menuitem], [role=option], [onclick]'
const HEADINGS = 'h1, h2, h3, h4, h5, h6, [role=heading]'
const MOST_HEADINGS = 500

export const controlOf = (target: EventTarget | null): Element | null =>
  target instanceof Element ? target.closest(CONTROLS) : null

const placeAmong = (element: Element): number => {
  let index = 0
  for (let other = element.previousElementSibling; other; other = other.previousElementSibling) {
    if (other.localName === element.localName) index += 1
  }
  return index
}

/** How to find an element again in a page that was built anew. Empty where there is no way. */
export function pathOf(element: Element): string {
  const steps: string[] = []
  for (let at: Element | null = element; at !== document.body; at = at.parentElement) {
    if (!at || steps.length >= LIMITS.steps) return ''
    if (ID_STEP.test(`#${at.id}`) && document.getElementById(at.id) === at) {
      steps.unshift(`#${at.id}`)
      break
    }
    steps.unshift(`${at.localName}:${placeAmong(at)}`)
  }
  const path = steps.join('/')
  return path.length > LIMITS.path ? '' : path
}

export function elementAt(path: string): Element | null {
  let at: Element | null = document.body
  for (const step of path.split('/')) {
    if (step.startsWith('#')) {
      at = document.getElementById(step.slice(1))
      continue
    }
    const [name, index] = step.split(':')
    const same: readonly Element[] = [...(at?.children ?? [])].filter(
      (child) => child.localName === name,
    )
    at = same[Number(index)] ?? null
  }
  return at
}

/** The one control with this label, if there is no other. */
export function controlNamed(label: string): Element | null {
  const named = [...document.querySelectorAll(CONTROLS)].filter(
    (control) => label !== '' && clip(control.textContent, LIMITS.label) === label,
  )
  return named.length === 1 ? (named[0] ?? null) : null
}

export const hasHeading = (text: string): boolean =>
  [...document.querySelectorAll(HEADINGS)].some(
    (heading) => clip(heading.textContent, LIMITS.heading) === text,
  )

/** What stands at the top of the window, as a person would say where they are. */
export function topHeading(): string {
  let best: { readonly top: number; readonly left: number; readonly text: string } | null = null
  for (const heading of [...document.querySelectorAll(HEADINGS)].slice(0, MOST_HEADINGS)) {
    const { top, left, right, bottom, width, height } = heading.getBoundingClientRect()
    const isInView = bottom > 0 && right > 0 && top < innerHeight && left < innerWidth
    if (width === 0 || height === 0 || !isInView) continue
    if (!heading.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue
    const isHigher = !best || top < best.top - 1 || (top <= best.top + 1 && left < best.left)
    if (isHigher) best = { top, left, text: clip(heading.textContent, LIMITS.heading) }
  }
  return best?.text ?? ''
}
