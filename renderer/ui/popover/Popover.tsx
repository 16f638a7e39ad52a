/*
 * Draws a popover whose open state is the caller's if `open` is given, and its own otherwise. The
 * toolkit's own changes, focus going into a frame and a phone's way back all end in the same
 * `change`, which sets the own state and tells the caller. While shown, it counts as a float, so a
 * browser view below it can give way, and it has an entry in the history. Without a trigger, it
 * must also pass the focus on at its end.
 */
import { Popover as PopoverBase } from '@base-ui/react/popover'
import {
  type CSSProperties,
  type FocusEvent,
  type ReactElement,
  type ReactNode,
  useState,
} from 'react'
import { cx } from '../cx'
import { type AnchorRectangle, useAnchor } from '../overlay/anchor'
import { useCloseOnFrameFocus } from '../overlay/frame-focus'
import { useFloatLayer } from '../overlay/layer'
import { useFloatPresence } from '../overlay/presence'
import { useWayBack } from '../overlay/way-back'
import { Tooltip } from '../tooltip/Tooltip'
import '../overlay/overlay.css'
import './popover.css'

export interface PopoverProps {
  readonly trigger?: ReactElement
  readonly tooltip?: ReactNode
  readonly anchor?: Element | AnchorRectangle | null
  readonly open?: boolean
  /**
   * Besides the toolkit's reasons, `frame-focus` and `way-back` come from the popover itself, both
   * with `open` false.
   */
  readonly onOpenChange?: (open: boolean, details: { readonly reason: string }) => void
  readonly side?: 'top' | 'bottom' | 'left' | 'right'
  readonly align?: 'start' | 'center' | 'end'
  readonly sideOffset?: number
  /** How far it stays from the window's edges. */
  readonly collisionPadding?: number
  readonly initialFocus?: PopoverBase.Popup.Props['initialFocus']
  readonly finalFocus?: PopoverBase.Popup.Props['finalFocus']
  readonly title?: ReactNode
  readonly ariaLabel?: string
  readonly arrow?: boolean
  readonly zIndex?: number
  readonly className?: string
  readonly style?: CSSProperties
  readonly children?: ReactNode
}

/** A small frame beside what it belongs to, for more than a menu's rows. */
export function Popover(props: PopoverProps) {
  const { trigger, anchor, open, onOpenChange, title, side = 'bottom', align = 'start' } = props
  const [ownOpen, setOwnOpen] = useState(false)
  // A `false` from the caller wins over an own state of `true`; only a missing `open` leaves the
  // choice to the popover.
  const shown = open ?? ownOpen
  const change = (next: boolean, details: { readonly reason: string }) => {
    // This runs with a caller's `open` too, so the own state holds the last wish and takes over if
    // `open` becomes undefined.
    setOwnOpen(next)
    onOpenChange?.(next, details)
  }
  useFloatPresence(shown)
  useCloseOnFrameFocus(shown, () => change(false, { reason: 'frame-focus' }))
  useWayBack(shown, () => change(false, { reason: 'way-back' }))
  const zIndex = useFloatLayer(props.zIndex)
  const place = useAnchor(anchor)
  return (
    <PopoverBase.Root open={shown} onOpenChange={change}>
      {trigger && (
        <Tooltip content={props.tooltip}>
          <PopoverBase.Trigger render={trigger} />
        </Tooltip>
      )}
      <PopoverBase.Portal>
        <PopoverBase.Positioner
          className="float-layer"
          style={{ zIndex }}
          anchor={place}
          side={side}
          align={align}
          sideOffset={props.sideOffset ?? (props.arrow ? 12 : 6)}
          collisionPadding={props.collisionPadding ?? 8}
          onFocus={trigger ? undefined : leaveAtEnd}
        >
          <PopoverBase.Popup
            className={cx('popup popover', props.className)}
            style={props.style}
            aria-label={props.ariaLabel}
            initialFocus={props.initialFocus}
            finalFocus={props.finalFocus}
          >
            {props.arrow && <PopoverBase.Arrow className="popover-arrow" />}
            {title && <PopoverBase.Title className="popover-title">{title}</PopoverBase.Title>}
            <div className="popover-body">{props.children}</div>
          </PopoverBase.Popup>
        </PopoverBase.Positioner>
      </PopoverBase.Portal>
    </PopoverBase.Root>
  )
}

/**
 * The toolkit passes the focus from the popover's end to what follows its trigger. Without a trigger,
 * it stays at the guard there: this sends it on behind the place where the popover is written.
 */
function leaveAtEnd({ target, currentTarget }: FocusEvent<HTMLElement>): void {
  // Focus events from everything inside bubble up to here. A guard counts as stuck only while it
  // still has the focus: if the toolkit has already moved it on, nothing more is done.
  const isStuck = target === document.activeElement && target.matches('[data-base-ui-focus-guard]')
  const portal = currentTarget.closest('[data-base-ui-portal]')
  // Only a guard that is the positioner's last child marks the end. Focus on any other guard is
  // left to the toolkit.
  if (!isStuck || target !== currentTarget.lastElementChild || !portal) return
  // The element that owns the portal by its id stands where the popover is written, so its next
  // sibling is what follows in the page. Without such a sibling the focus stays where it is.
  const next = document.querySelector(`[aria-owns="${portal.id}"]`)?.nextElementSibling
  if (next instanceof HTMLElement) next.focus()
}
