import type { Terminal } from '@xterm/xterm'
import { host } from '../../../platform/host'

export const wayOutLabel = (): string => (host.isMac() ? '⌃⇧L' : 'Ctrl+Shift+L')

/** Terminals have no code for it, so no program can wait for it. */
const isWayOut = ({ key, code, ctrlKey, shiftKey, altKey, metaKey }: KeyboardEvent): boolean =>
  ctrlKey && shiftKey && !altKey && !metaKey && (key.toLowerCase() === 'l' || code === 'KeyL')

/**
 * Leads the keyboard from a terminal to the element around it, from where Tab goes on to what follows, and
 * back in by the same keys.
 */
export function leadOut(
  home: HTMLElement,
  terminal: Pick<Terminal, 'textarea' | 'focus'>,
): () => void {
  const ended = new AbortController()
  const { signal } = ended
  const canEnter = (isOpen: boolean) => {
    if (terminal.textarea) terminal.textarea.tabIndex = isOpen ? 0 : -1
  }
  const onKey = (event: KeyboardEvent) => {
    if (!isWayOut(event)) return
    // Were it stopped here as well, the next key would come to nothing.
    event.preventDefault()
    if (event.target === home) {
      terminal.focus()
      return
    }
    canEnter(false)
    home.tabIndex = -1
    home.focus()
  }
  home.addEventListener('keydown', onKey, { capture: true, signal })
  home.addEventListener('blur', () => canEnter(true), { signal })
  return () => ended.abort()
}
