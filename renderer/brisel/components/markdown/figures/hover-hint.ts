import { useEffect, useRef, useState, type FocusEvent, type PointerEvent } from 'react'
import { readTooltipDelay } from '../../../../ui'

/** Long enough for the pointer to reach the hint itself. */
const HIDE_AFTER_MS = 120

type OpenedBy = 'pointer' | 'keyboard'

const isFocusVisible = (element: Element): boolean => {
  try {
    return element.matches(':focus-visible')
  } catch {
    return true
  }
}

/** A hint for an element that is more than a tooltip: the pointer may rest on it. */
export function useHoverHint() {
  const [openedBy, setOpenedBy] = useState<OpenedBy | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  const show = (by: OpenedBy | null, after: number): void => {
    clearTimeout(timer.current)
    if (after <= 0) setOpenedBy(by)
    else timer.current = setTimeout(() => setOpenedBy(by), after)
  }
  const hide = (): void => show(null, 0)
  return {
    open: openedBy !== null,
    openedBy,
    hide,
    triggerProps: {
      onPointerEnter: ({ pointerType }: PointerEvent) => {
        if (pointerType === 'mouse') show('pointer', readTooltipDelay())
      },
      onPointerLeave: ({ pointerType }: PointerEvent) => {
        if (pointerType === 'mouse') show(null, HIDE_AFTER_MS)
      },
      onFocus: ({ currentTarget }: FocusEvent) => {
        if (isFocusVisible(currentTarget)) show('keyboard', readTooltipDelay())
      },
      onBlur: hide,
    },
    bubbleProps: {
      onPointerEnter: () => clearTimeout(timer.current),
      onPointerLeave: () => show(null, HIDE_AFTER_MS),
    },
  }
}
