/*
 * Holds the open state of a list popup and ties it to the float count, the way back and frame
 * focus, with one `change` for every way to close.
 */
import { useState } from 'react'
import { useCloseOnFrameFocus } from '../overlay/frame-focus'
import { useFloatPresence } from '../overlay/presence'
import { useWayBack } from '../overlay/way-back'

export interface OpenDetails {
  readonly reason: string
  readonly isCanceled?: boolean
}

export interface OpenProps {
  readonly open?: boolean
  readonly onOpenChange?: (open: boolean, details: OpenDetails) => void
}

/** The open state that selects and comboboxes share. Who owns it is settled when they first draw. */
export function usePopupOpen({ open, onOpenChange }: OpenProps) {
  // Kept from the first draw: if a caller's `open` turns undefined later, the popup is closed and
  // does not fall back to its own state.
  const [controlled] = useState(open !== undefined)
  const [ownOpen, setOwnOpen] = useState(false)
  const shown = controlled ? (open ?? false) : ownOpen
  const change = (next: boolean, details: OpenDetails) => {
    // The caller comes first: it may cancel the change, and `isCanceled` is read only afterwards.
    onOpenChange?.(next, details)
    if (!details.isCanceled) setOwnOpen(next)
  }
  useFloatPresence(shown)
  useWayBack(shown, () => change(false, { reason: 'way-back' }))
  useCloseOnFrameFocus(shown, () => change(false, { reason: 'frame-focus' }))
  return [shown, change] as const
}
