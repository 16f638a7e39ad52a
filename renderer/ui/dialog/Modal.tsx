import { Dialog } from '@base-ui/react/dialog'
import { type CSSProperties, type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { cx } from '../cx'
import { FloatLayer } from '../overlay/layer'
import { useOverlayPresence } from '../overlay/presence'
import { useSwipeAway } from '../overlay/swipe'
import { useWayBack } from '../overlay/way-back'
import { ModalContext } from './context'
import { FocusInside } from './FocusInside'
import { isTouch } from '../../lib/page/touch'
import { firstControl } from '../focus/tab-stops'
import { MODAL_LAYERS, MODAL_SIZES, type ModalLayer, type ModalSize } from './tables'
import './modal.css'

export interface ModalProps {
  readonly open: boolean
  readonly onClose?: () => void
  readonly size?: ModalSize
  readonly layer?: ModalLayer
  readonly labelledBy?: string
  readonly ariaLabel?: string
  readonly closeOnBackdrop?: boolean
  readonly closeOnEsc?: boolean
  readonly dismissible?: boolean
  readonly lockBodyScroll?: boolean
  readonly width?: number | string
  readonly height?: string
  readonly maxHeight?: string
  readonly fullBleed?: boolean
  readonly placement?: 'center' | 'top' | 'left' | 'right'
  readonly leftOffset?: number
  readonly backdropWhenNested?: boolean
  readonly children?: ReactNode
}

const UNMOUNT_AFTER_MS = 300
/** How far above its dialog a menu or a list lies. */
const FLOAT_ABOVE = 15

export function Modal(props: ModalProps) {
  const { open, onClose, labelledBy, ariaLabel, fullBleed = false, placement = 'center' } = props
  const { dismissible = true, closeOnBackdrop = true, closeOnEsc = true } = props
  const zIndex = MODAL_LAYERS[props.layer ?? 'default'] ?? MODAL_LAYERS.default
  const [titleId, messageId] = [useId(), useId()]
  const popup = useRef<HTMLDivElement>(null)
  const actions = useUnmountSafetyNet(open, popup)
  const opener = useOpener(open)
  const closesPopup = useClosesPopup(open)
  useOverlayPresence(open)
  const leave = () => dismissible && closeOnEsc && onClose?.()
  useWayBack(open, leave)
  const isAtSide = !fullBleed && (placement === 'left' || placement === 'right')
  const swipe = useSwipeAway(isAtSide ? placement : null, leave, popup)

  const onOpenChange = (next: boolean, { reason }: Dialog.Root.ChangeEventDetails) => {
    if (next) return
    // The platform's own close request comes as a reason that the toolkit's types leave out.
    const byKey = reason === 'escape-key' || (reason as string) === 'close-watcher'
    if (byKey && !(dismissible && closeOnEsc)) return
    if ((byKey || reason === 'outside-press') && closesPopup.current) return
    onClose?.()
  }

  return (
    <Dialog.Root
      open={open}
      onOpenChange={onOpenChange}
      modal={(props.lockBodyScroll ?? true) ? true : 'trap-focus'}
      disablePointerDismissal={!(dismissible && closeOnBackdrop)}
      actionsRef={actions}
    >
      <Dialog.Portal>
        <Dialog.Backdrop
          className="modal-backdrop"
          style={{ zIndex }}
          forceRender={props.backdropWhenNested ?? false}
        />
        {/* A quick finger is there before the sheet has come all the way. */}
        <Dialog.Viewport
          {...swipe}
          className="modal-viewport"
          data-placement={fullBleed ? undefined : placement}
          style={{ zIndex }}
        >
          <Dialog.Popup
            ref={popup}
            className={cx('modal', fullBleed && 'full-bleed')}
            style={fullBleed ? undefined : popupStyle(props)}
            aria-labelledby={labelledBy || (ariaLabel ? undefined : titleId)}
            aria-label={ariaLabel || undefined}
            aria-describedby={messageId}
            initialFocus={() => (popup.current && firstControl(popup.current)) ?? true}
            // Without an opener the toolkit goes back to where the person wrote before.
            finalFocus={() =>
              !isElsewhere() && (opener?.isConnected ? opener : opener !== undefined || !isTouch())
            }
          >
            <ModalContext value={{ dismissible, titleId, messageId }}>
              <FloatLayer value={zIndex + FLOAT_ABOVE}>{props.children}</FloatLayer>
            </ModalContext>
          </Dialog.Popup>
          <FocusInside open={open} popup={popup} layer={zIndex} />
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

function popupStyle(props: ModalProps): CSSProperties {
  const size = MODAL_SIZES[props.size ?? 'md'] ?? MODAL_SIZES.md
  const width = typeof props.width === 'number' ? `${props.width}px` : (props.width ?? size.width)
  const room = `calc(100vw - ${width} - 8px)`
  return {
    width,
    height: props.height,
    maxHeight: props.height ? undefined : (props.maxHeight ?? size.maxHeight),
    marginLeft:
      props.placement === 'left' ? `max(8px, min(${props.leftOffset ?? 0}px, ${room}))` : undefined,
  }
}

/** Whoever has gone on to something new while the dialog was closing is left there. */
const isElsewhere = (): boolean => {
  const focused = document.activeElement
  return focused !== document.body && !focused?.closest('.modal')
}

/**
 * What had the focus when the dialog opened. The toolkit looks only after the dialog's own fields
 * have drawn, and one that takes the focus by itself has it by then.
 */
function useOpener(open: boolean): HTMLElement | undefined {
  const [before, setBefore] = useState({
    open: false,
    opener: undefined as HTMLElement | undefined,
  })
  if (open === before.open) return before.opener
  const focused = open && document.activeElement
  const opener = focused instanceof HTMLElement && focused !== document.body ? focused : undefined
  setBefore({ open, opener: open ? opener : before.opener })
  return before.opener
}

/** Whether the last press, of a key or beside the dialog, was for something that was open in it. */
function useClosesPopup(open: boolean) {
  const closesPopup = useRef(false)
  useEffect(() => {
    if (!open) return
    const note = () => {
      closesPopup.current = document.querySelector('.popup[data-open]') !== null
    }
    // Before anything else hears of it, and closes the popup.
    window.addEventListener('pointerdown', note, true)
    window.addEventListener('keydown', note, true)
    return () => {
      window.removeEventListener('pointerdown', note, true)
      window.removeEventListener('keydown', note, true)
    }
  }, [open])
  return closesPopup
}

/** Takes a closed dialog away should the toolkit wait for an end that never comes. */
function useUnmountSafetyNet(open: boolean, popup: { readonly current: HTMLElement | null }) {
  const actions = useRef<Dialog.Root.Actions>(null)
  useEffect(() => {
    if (open) return
    const timer = setTimeout(() => {
      if (popup.current?.isConnected) actions.current?.unmount()
    }, UNMOUNT_AFTER_MS)
    return () => clearTimeout(timer)
  }, [open, popup])
  return actions
}
