import { useCallback } from 'react'
import { observeSize } from '../../../../lib/page/observe-size'

/** Tells an element's neighbours how much of them it covers, as `--chat-dock-height`. */
export function useDockHeightVar(): (dock: HTMLElement | null) => (() => void) | undefined {
  return useCallback((dock) => {
    const parent = dock?.parentElement
    if (!dock || !parent) return undefined
    return observeSize(dock, () => {
      const covered = parent.getBoundingClientRect().bottom - dock.getBoundingClientRect().top
      parent.style.setProperty('--chat-dock-height', `${Math.max(0, Math.round(covered))}px`)
    })
  }, [])
}
