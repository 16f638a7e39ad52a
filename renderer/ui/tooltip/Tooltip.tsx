import { Tooltip as TooltipBase } from '@base-ui/react/tooltip'
import type { PointerEventHandler, ReactElement, ReactNode } from 'react'
import { cx } from '../cx'
import { type AnchorRectangle, useAnchor } from '../overlay/anchor'
import { readTooltipDelay } from './delay'
import './tooltip.css'

export interface TooltipPopupProps {
  readonly children: ReactNode
  readonly side?: 'top' | 'bottom' | 'left' | 'right'
  readonly sideOffset?: number
  readonly className?: string
  readonly unstyled?: boolean
  readonly anchor?: Element | AnchorRectangle | null
  readonly onPointerEnter?: PointerEventHandler<HTMLDivElement>
  readonly onPointerLeave?: PointerEventHandler<HTMLDivElement>
}

function FloatingTip({
  children,
  side = 'bottom',
  sideOffset = 8,
  className,
  unstyled = false,
  anchor,
  ...pointer
}: TooltipPopupProps) {
  return (
    <TooltipBase.Portal>
      <TooltipBase.Positioner
        className="tooltip-layer"
        side={side}
        sideOffset={sideOffset}
        anchor={useAnchor(anchor)}
        // What it stands at may reach out of the window, which must not scroll for it.
        positionMethod="fixed"
      >
        <TooltipBase.Popup className={cx(!unstyled && 'tooltip', className)} {...pointer}>
          {children}
        </TooltipBase.Popup>
      </TooltipBase.Positioner>
    </TooltipBase.Portal>
  )
}

/** A tooltip that its owner places at an element and shows for as long as it renders it. */
export function TooltipPopup(props: TooltipPopupProps) {
  return (
    <TooltipBase.Root open disableHoverablePopup={!props.onPointerEnter}>
      <FloatingTip {...props} />
    </TooltipBase.Root>
  )
}

export interface TooltipProps extends Pick<
  TooltipPopupProps,
  'side' | 'sideOffset' | 'className' | 'unstyled'
> {
  readonly content: ReactNode
  readonly children: ReactElement
  readonly delay?: number
  readonly open?: boolean
  readonly onOpenChange?: (open: boolean) => void
  readonly closeOnClick?: boolean
}

export function Tooltip({
  content,
  children,
  delay = readTooltipDelay(),
  open,
  onOpenChange,
  closeOnClick,
  ...popup
}: TooltipProps) {
  const empty = content === null || content === undefined || content === ''
  // Without content the trigger stays in place, switched off: a text that comes and goes must not
  // replace the element that has the focus.
  return (
    <TooltipBase.Root
      open={empty ? undefined : open}
      onOpenChange={(next, details) => {
        // Escape is meant for what the focus is in.
        if (details.reason === 'escape-key') details.allowPropagation()
        onOpenChange?.(next)
      }}
      disabled={empty}
      // It lies on what stands beside the trigger, and must not take the press meant for that.
      disableHoverablePopup
    >
      <TooltipBase.Trigger delay={delay} closeOnClick={closeOnClick} render={children} />
      {!empty && <FloatingTip {...popup}>{content}</FloatingTip>}
    </TooltipBase.Root>
  )
}
