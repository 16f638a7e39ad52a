/** While it is on, a press on the page says what a comment is about, and does nothing else. */
export interface Placing {
  readonly isOn: () => boolean
  readonly set: (on: boolean) => void
}

interface Placed {
  /** Belongs to the comments themselves. */
  readonly host: Element
  readonly onPoint: (target: Element | null) => void
  readonly onPress: (target: Element) => void
}

/** What people speak of: words, pictures, and what can be pressed. */
const PLACES =
  'h1,h2,h3,h4,h5,h6,p,li,dt,dd,td,th,blockquote,pre,figcaption,label,summary,a,button,input,select,textarea,img,svg,canvas,video'

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 }

const isSeen = (place: Element): boolean => place.getClientRects().length > 0

/** The next place in reading order, at first the first one on the screen. */
function placeAfter(chosen: Element | null, step: number): Element | undefined {
  const places = [...document.querySelectorAll(PLACES)].filter(isSeen)
  if (chosen?.isConnected) return places[places.indexOf(chosen) + step]
  return places.find((place) => place.getBoundingClientRect().top >= 0)
}

export function createPlacing({ host, onPoint, onPress }: Placed): Placing {
  let isOn = false
  /** With Alt what holds the element is meant. */
  const meant = ({ target, altKey }: MouseEvent): Element | null => {
    if (!isOn || !(target instanceof Element) || host.contains(target)) return null
    const whole = altKey ? (target.parentElement ?? target) : target
    return whole === document.documentElement ? document.body : whole
  }
  addEventListener('pointermove', (event) => isOn && onPoint(meant(event)), true)
  const take = (event: MouseEvent) => {
    const target = meant(event)
    if (!target) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (event.type === 'click') onPress(target)
  }
  for (const type of ['pointerdown', 'mousedown', 'mouseup', 'click'] as const) {
    addEventListener(type, take, true)
  }
  let chosen: Element | null = null
  const choose = (event: KeyboardEvent) => {
    const { key, target } = event
    const isOurs = target instanceof Element && host.contains(target)
    const step = STEPS[key]
    if (!isOn || isOurs || (!step && (key !== 'Enter' || !chosen))) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!step) return chosen ? onPress(chosen) : undefined
    chosen = placeAfter(chosen, step) ?? chosen
    chosen?.scrollIntoView({ block: 'nearest' })
    onPoint(chosen)
  }
  addEventListener('keydown', choose, true)
  return {
    isOn: () => isOn,
    set(on) {
      isOn = on
      chosen = null
      document.documentElement.style.cursor = on ? 'crosshair' : ''
    },
  }
}
