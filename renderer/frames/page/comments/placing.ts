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
  return {
    isOn: () => isOn,
    set(on) {
      isOn = on
      document.documentElement.style.cursor = on ? 'crosshair' : ''
    },
  }
}
