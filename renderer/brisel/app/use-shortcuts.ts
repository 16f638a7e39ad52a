import { useEffectEvent, useLayoutEffect } from 'react'
import { isOfInputMethod } from '../../../shared/input-method'
import { host } from '../../platform/host'
import { goInHistory } from '../state/address'
import { closePopout, openSearch } from '../state/navigation'
import { workspace } from '../state/store/frame'
import { workspaces } from './workspaces'

const MOUSE_STEPS: Readonly<Record<number, number>> = { 3: -1, 4: 1 }
const KEY_STEPS: Readonly<Record<string, number>> = host.isMac()
  ? { '[': -1, ']': 1 }
  : { ArrowLeft: -1, ArrowRight: 1 }

/** How far back or forward a key or a mouse button leads, as in every browser. */
function historyStep(event: KeyboardEvent | MouseEvent): number {
  if (event instanceof MouseEvent) return MOUSE_STEPS[event.button] ?? 0
  const { ctrlKey, shiftKey, altKey, metaKey } = event
  const [held, other] = host.isMac() ? [metaKey, altKey] : [altKey, metaKey]
  return held && !other && !ctrlKey && !shiftKey ? (KEY_STEPS[event.key] ?? 0) : 0
}

function moveInHistory(event: KeyboardEvent | MouseEvent): void {
  const step = historyStep(event)
  if (step === 0 || event.defaultPrevented) return
  event.preventDefault()
  // It would change the chat's screens, which nobody sees from the other workspace.
  if (workspace.get() === 'brisel') goInHistory(step)
}

/** A pressed button keeps no focus ring: the keyboard's ring is for the keyboard. */
function onMouseUp({ target, detail }: MouseEvent): void {
  // A screen reader presses as a mouse does, but counts no clicks. It goes on from the button.
  if (detail === 0) return
  const button = target instanceof Element && target.closest<HTMLElement>('button, [role="button"]')
  if (!button || button.matches('input, textarea, select, [contenteditable]')) return
  requestAnimationFrame(() => button.blur())
}

const FIELD = 'input, textarea, [contenteditable]'

/** A file or a link that misses its place must not replace the page. Fields still take words. */
function keepPage(event: DragEvent): void {
  const isOnField = event.target instanceof Element && event.target.closest(FIELD) !== null
  if (!isOnField || event.dataTransfer?.types.includes('Files')) event.preventDefault()
}

/** What a dialog asks comes first: nobody sees what changes behind it. */
const isBehindDialog = (): boolean => document.querySelector('[inert] .app') !== null

/** @param toggleSidebar as the window's width wants it */
export function useShortcuts(toggleSidebar: () => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    // An input method's keys are its own.
    if (event.defaultPrevented || isOfInputMethod(event)) return
    if (event.key === 'Escape') closePopout()
    const shortcuts: Readonly<Record<string, () => void>> = {
      b: toggleSidebar,
      k: openSearch,
      // The key's own handling finishes first.
      n: () => queueMicrotask(workspaces[workspace.get()].startTask),
    }
    const isPlain = (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey
    const run = isPlain && shortcuts[event.key.toLowerCase()]
    if (!run) return
    event.preventDefault()
    if (!isBehindDialog()) run()
  })
  // Before the first picture: who sees the App can press its keys.
  useLayoutEffect(() => {
    const ended = new AbortController()
    const { signal } = ended
    window.addEventListener('keydown', onKeyDown, { signal })
    window.addEventListener('mouseup', onMouseUp, { signal })
    // A hosted page has a browser around it.
    if (host.isDesktop) {
      window.addEventListener('keydown', moveInHistory, { signal })
      window.addEventListener('mouseup', moveInHistory, { signal })
    }
    window.addEventListener('dragover', keepPage, { signal })
    window.addEventListener('drop', keepPage, { signal })
    return () => ended.abort()
  }, [])
}
