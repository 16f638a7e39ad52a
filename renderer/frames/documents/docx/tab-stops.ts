import { attribute, childOf, childrenOf, numberOf, within } from '../xml'

/** Where the text goes on after a tab, in points from the paragraph's edge. */
interface Stop {
  readonly at: number
  readonly side: string
  /** What fills the way there, as the dots in a list of contents. */
  readonly leader: string
}

const TWIPS_A_POINT = 20
const MARK = 'tab-stops:'

export type Styles = ReadonlyMap<string, Element>

export const stylesById = (root: Element | undefined): Styles =>
  new Map(childrenOf(root, 'style').map((style) => [attribute(style, 'styleId'), style]))

/** Those of the paragraph and of all styles that its own builds on, the nearest last. */
function stopsOf(paragraph: Element, styles: Styles): readonly Stop[] {
  const chain = [childOf(paragraph, 'pPr', 'tabs')]
  const seen = new Set<Element>()
  let style = styles.get(attribute(childOf(paragraph, 'pPr', 'pStyle'), 'val'))
  while (style && !seen.has(style)) {
    seen.add(style)
    chain.unshift(childOf(style, 'pPr', 'tabs'))
    style = styles.get(attribute(childOf(style, 'basedOn'), 'val'))
  }
  const stops = new Map<number, Stop>()
  for (const tab of chain.flatMap((tabs) => childrenOf(tabs, 'tab'))) {
    const at = numberOf(tab, 'pos') / TWIPS_A_POINT
    const side = attribute(tab, 'val')
    if (side === 'clear') stops.delete(at)
    else if (side !== 'bar') stops.set(at, { at, side, leader: attribute(tab, 'leader') })
  }
  return [...stops.values()].toSorted((a, b) => a.at - b.at)
}

/** The library knows no stops. A mark of each paragraph that has some takes them through it. */
export function markTabStops(root: Element, styles: Styles): void {
  const marked = new Set<Element>()
  for (const tab of within(root, 'tab')) {
    const run = tab.parentElement
    const paragraph = run?.localName === 'r' ? run.parentElement : null
    if (paragraph?.localName !== 'p' || marked.has(paragraph)) continue
    marked.add(paragraph)
    const stops = stopsOf(paragraph, styles)
    if (stops.length === 0) continue
    const mark = root.ownerDocument.createElementNS(root.namespaceURI, 'w:bookmarkStart')
    const told = stops.map(({ at, side, leader }) => [at, side, leader].join(' ')).join()
    mark.setAttributeNS(root.namespaceURI, 'w:name', MARK + told)
    const properties = childOf(paragraph, 'pPr')
    if (properties) properties.after(mark)
    else paragraph.prepend(mark)
  }
}

const SIGN = '\u2003'
const PIXELS_A_POINT = 96 / 72

interface Line {
  readonly paragraph: HTMLElement
  readonly stops: readonly Stop[]
  readonly tabs: readonly HTMLElement[]
}

const readStops = (told: string): readonly Stop[] =>
  told.split(',').map((stop) => {
    const [at, side = '', leader = ''] = stop.split(' ')
    return { at: Number(at), side, leader }
  })

/** How wide a tab has to be, for what follows it to begin, end or have its middle at the next stop. */
function measure({ paragraph, stops, tabs }: Line, index: number) {
  const tab = tabs[index]
  if (!tab) return null
  const { left, width } = paragraph.getBoundingClientRect()
  const from = tab.getBoundingClientRect().left - left
  const stop = stops.find(({ at }) => at * PIXELS_A_POINT > from + 1)
  if (!stop) return null
  const rest = document.createRange()
  rest.setStartAfter(tab)
  const next = tabs[index + 1]
  if (next) rest.setEndBefore(next)
  else rest.setEndAfter(paragraph.lastChild ?? tab)
  const part = /^(?:right|end|decimal)$/.test(stop.side) ? 1 : stop.side === 'center' ? 0.5 : 0
  const length = part && rest.getBoundingClientRect().width * part
  // Letters that end at the very edge would go on in the next line.
  const at = Math.min(stop.at * PIXELS_A_POINT, width - 0.5)
  return { tab, stop, width: Math.max(4, at - from - length) }
}

/** Moves what follows a tab to its stop. All first tabs are measured together, then all second ones. */
export function applyTabStops(ground: HTMLElement): void {
  const lines = [...ground.querySelectorAll<HTMLElement>(`[id^="${MARK}"]`)].flatMap((mark) => {
    const paragraph = mark.parentElement
    const tabs = [...(paragraph?.querySelectorAll<HTMLElement>('span > span') ?? [])]
    const stops = readStops(mark.id.slice(MARK.length))
    mark.remove()
    const own = tabs.filter(({ textContent }) => textContent === SIGN)
    return paragraph ? [{ paragraph, stops, tabs: own }] : []
  })
  const most = Math.max(0, ...lines.map(({ tabs }) => tabs.length))
  for (let index = 0; index < most; index += 1) {
    const measured = lines.map((line) => measure(line, index)).filter((each) => each !== null)
    for (const { tab, stop, width } of measured) {
      tab.className = 'tab'
      tab.style.width = `${width}px`
      if (stop.leader && stop.leader !== 'none') tab.dataset['leader'] = stop.leader
    }
  }
}
