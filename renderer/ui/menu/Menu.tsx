import { Menu as MenuBase } from '@base-ui/react/menu'
import { type ReactElement, type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { type AnchorRectangle, useAnchor } from '../overlay/anchor'
import { useCloseOnFrameFocus } from '../overlay/frame-focus'
import { useFloatLayer } from '../overlay/layer'
import { OutsideDismissLayer } from '../overlay/OutsideDismissLayer'
import { useFloatPresence } from '../overlay/presence'
import { useWayBack } from '../overlay/way-back'
import { Tooltip } from '../tooltip/Tooltip'
import { type MenuEntry, MenuPopup, renderMenuItems } from './items'

export interface OpenChangeDetails {
  readonly reason: string
}

export interface MenuProps {
  readonly trigger?: ReactElement
  readonly anchor?: Element | AnchorRectangle | null
  readonly items?: readonly MenuEntry[]
  readonly side?: 'top' | 'bottom' | 'left' | 'right'
  readonly align?: 'start' | 'center' | 'end'
  readonly sideOffset?: number
  readonly width?: number
  readonly zIndex?: number
  readonly ariaLabel?: string
  readonly tooltip?: ReactNode
  readonly open?: boolean
  readonly onOpenChange?: (open: boolean, details: OpenChangeDetails) => void
  readonly onClose?: () => void
}

/**
 * A menu that its trigger opens, or, with `open` and `anchor` and no trigger, one that stands at a
 * point or an element.
 */
export function Menu(props: MenuProps) {
  const { trigger, anchor, items = [], open, onOpenChange, onClose, tooltip } = props
  const { side = 'bottom', align = 'end', sideOffset = 6, width = 200 } = props
  const zIndex = useFloatLayer(props.zIndex)
  const [ownOpen, setOwnOpen] = useState(false)
  const controlled = open !== undefined
  const shown = open ?? ownOpen
  const standing = controlled && !trigger

  const change = (next: boolean, details: OpenChangeDetails) => {
    if (!controlled) {
      setOwnOpen(next)
      return
    }
    onOpenChange?.(next, details)
    if (!next && !standing) onClose?.()
  }
  useFloatPresence(shown)
  useCloseOnFrameFocus(shown && !standing, () => change(false, { reason: 'frame-focus' }))
  useEscape(shown && standing, () => onClose?.())
  useWayBack(shown, () => (standing ? onClose?.() : change(false, { reason: 'way-back' })))
  const place = useAnchor(anchor)

  return (
    <MenuBase.Root open={shown} onOpenChange={change} modal={false}>
      {trigger && (
        <Tooltip content={shown ? null : tooltip}>
          <MenuBase.Trigger render={trigger} />
        </Tooltip>
      )}
      {standing && shown && <OutsideDismissLayer zIndex={zIndex - 1} onPress={() => onClose?.()} />}
      <MenuPopup
        side={side}
        align={align}
        sideOffset={sideOffset}
        anchor={place}
        width={width}
        zIndex={zIndex}
        ariaLabel={props.ariaLabel}
        popupRef={standing ? beginAtFirstRow : undefined}
      >
        {renderMenuItems(items, zIndex, standing ? onClose : undefined)}
      </MenuPopup>
    </MenuBase.Root>
  )
}

/**
 * Who opened the menu by a key goes on with its rows. The toolkit sees to that where it knows the
 * trigger, and notes what had the focus before this moves it.
 */
function beginAtFirstRow(popup: HTMLElement | null): void {
  if (!popup || !document.activeElement?.matches(':focus-visible')) return
  queueMicrotask(() =>
    popup.querySelector<HTMLElement>('[role^="menuitem"]:not([aria-disabled="true"])')?.focus(),
  )
}

/** Runs before anything else on the page hears the key, except while text is being composed. */
function useEscape(active: boolean, onEscape: () => void): void {
  const escape = useEffectEvent(onEscape)
  useEffect(() => {
    if (!active) return
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.isComposing) escape()
    }
    document.addEventListener('keydown', onKeyDown, true)
    return () => document.removeEventListener('keydown', onKeyDown, true)
  }, [active])
}
