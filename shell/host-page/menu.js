// Menus, drawn above every view. The browser's own hold items that nobody here can choose.

/** @import { MenuEntry } from './calls' */

/**
 * The menu that is open, and what had the keyboard before it.
 * @type {{ close(picked: string | null): void, veil: HTMLElement, before: Element | null } | null}
 */
let current = null

export const closeMenu = () => current?.close(null)
export const isMenuOpen = () => current !== null

/**
 * Opens a menu in place of one that is open, and answers the id of the picked item, or null.
 * @param {readonly MenuEntry[]} entries
 * @param {{ readonly x: number, readonly y: number }} at
 * @param {(step: -1 | 1) => void} [side] called for the arrow keys that leave the menu sideways
 * @returns {Promise<string | null>}
 */
export function openMenu(entries, at, side) {
  const last = current
  const before = last ? last.before : document.activeElement
  const veil = document.createElement('div')
  veil.className = 'veil'
  return new Promise((resolve) => {
    /** @param {string | null} picked */
    const close = (picked) => {
      resolve(picked)
      veil.remove()
      // Where another menu took over, the keyboard stays with that.
      if (current?.veil !== veil) return
      current = null
      removeEventListener('blur', closeMenu)
      if (before instanceof HTMLElement) before.focus()
    }
    // Pressing outside closes the menu; the press itself goes nowhere, as in other programs.
    veil.addEventListener('pointerdown', (event) => {
      if (event.target === veil) close(null)
    })
    document.body.append(veil)
    current = { close, veil, before }
    drawMenu(veil, entries, at, close, (step) => side?.(step))
    last?.close(null)
    addEventListener('blur', closeMenu)
  })
}

/**
 * @param {HTMLElement} veil
 * @param {readonly MenuEntry[]} entries
 * @param {{ readonly x: number, readonly y: number }} at
 * @param {(picked: string | null) => void} close
 * @param {(step: -1 | 1) => void} leave
 */
function drawMenu(veil, entries, at, close, leave) {
  const menu = document.createElement('div')
  menu.className = 'menu'
  menu.setAttribute('role', 'menu')
  const items = entries.map((entry) => {
    if (entry.kind === 'separator') return document.createElement('hr')
    const item = document.createElement('div')
    item.setAttribute('role', 'menuitem')
    item.tabIndex = -1
    const label = document.createElement('span')
    label.textContent = entry.label
    const hint = document.createElement('kbd')
    hint.textContent = entry.kind === 'submenu' ? '›' : entry.keys
    item.append(label, hint)
    const enabled = entry.kind === 'submenu' || entry.enabled
    if (!enabled) item.setAttribute('aria-disabled', 'true')
    const act = () => {
      if (entry.kind === 'item') close(entry.id)
      else openSide(item, entry.items)
    }
    item.addEventListener('pointermove', () => item.focus())
    item.addEventListener('click', () => enabled && act())
    item.addEventListener('keydown', (event) => {
      const opens = entry.kind === 'submenu' && event.key === 'ArrowRight'
      if (!opens && event.key !== 'Enter' && event.key !== ' ') return
      event.stopPropagation()
      if (enabled) act()
    })
    return item
  })
  /** @param {HTMLElement} item @param {readonly MenuEntry[]} inner */
  const openSide = (item, inner) => {
    const { right, top } = item.getBoundingClientRect()
    const nested = drawMenu(veil, inner, { x: right, y: top - 5 }, close, (step) => {
      if (step !== -1) return
      nested.remove()
      item.focus()
    })
  }
  const choices = items.filter((item) => item.tabIndex === -1 && item.role === 'menuitem')
  menu.addEventListener('keydown', (event) => {
    const here = choices.findIndex((item) => item === document.activeElement)
    const to = {
      ArrowDown: here + 1,
      ArrowUp: here < 0 ? -1 : here - 1,
      Home: 0,
      End: -1,
    }[event.key]
    if (to !== undefined) choices.at(to % choices.length)?.focus()
    else if (event.key === 'Escape') close(null)
    else if (event.key === 'ArrowLeft') leave(-1)
    else if (event.key === 'ArrowRight') leave(1)
    else if (event.key.length === 1) startingWith(choices, here, event.key)?.focus()
  })
  menu.append(...items)
  veil.append(menu)
  const { width, height } = menu.getBoundingClientRect()
  menu.style.left = `${Math.max(4, Math.min(at.x, innerWidth - width - 4))}px`
  menu.style.top = `${Math.max(4, Math.min(at.y, innerHeight - height - 4))}px`
  choices[0]?.focus()
  return menu
}

/** @param {HTMLElement[]} items @param {number} after @param {string} letter */
const startingWith = (items, after, letter) =>
  [...items.slice(after + 1), ...items].find((item) =>
    item.textContent?.toLowerCase().startsWith(letter.toLowerCase()),
  )
