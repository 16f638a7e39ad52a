import { useLayoutEffect } from 'react'
import { openSearch, showNewTask, toggleSidebar } from './navigation'
import { navPopoutOpen } from './store/frame'

const SHORTCUTS: Readonly<Record<string, () => void>> = {
  b: toggleSidebar,
  k: openSearch,
  // The key's own handling finishes first.
  n: () => queueMicrotask(showNewTask),
}

function onKeyDown(event: KeyboardEvent): void {
  if (event.key === 'Escape' && !event.defaultPrevented) navPopoutOpen.set(false)
  const isPlain = (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey
  const run = SHORTCUTS[event.key.toLowerCase()]
  if (!run || !isPlain || event.defaultPrevented) return
  event.preventDefault()
  run()
}

/** A pressed button keeps no focus ring: the keyboard's ring is for the keyboard. */
function onMouseUp({ target }: MouseEvent): void {
  const button = target instanceof Element && target.closest<HTMLElement>('button, [role="button"]')
  if (!button || button.matches('input, textarea, select, [contenteditable]')) return
  requestAnimationFrame(() => button.blur())
}

/** A file that misses its place must not replace the page. */
const keepPage = (event: DragEvent): void => event.preventDefault()

export function useShortcuts(): void {
  // Before the first picture: who sees the App can press its keys.
  useLayoutEffect(() => {
    const ended = new AbortController()
    const { signal } = ended
    window.addEventListener('keydown', onKeyDown, { signal })
    window.addEventListener('mouseup', onMouseUp, { signal })
    window.addEventListener('dragover', keepPage, { signal })
    window.addEventListener('drop', keepPage, { signal })
    return () => ended.abort()
  }, [])
}
