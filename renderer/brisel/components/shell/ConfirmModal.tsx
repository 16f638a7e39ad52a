import { useEffect, useEffectEvent, type ReactNode } from 'react'
import { isOfInputMethod } from '../../../../shared/input-method'
import { useTexts } from '../../../lib/i18n'
import {
  Button,
  Callout,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
  ModalMessage,
  Spinner,
} from '../../../ui'
import './dialogs.css'

export interface ConfirmOptions {
  readonly title?: string
  readonly message?: ReactNode
  readonly confirmLabel?: string
  readonly cancelLabel?: string
  readonly destructive?: boolean
}

export interface ConfirmModalProps extends ConfirmOptions {
  readonly open: boolean
  /** What was confirmed is being done. */
  readonly busy?: boolean
  readonly busyLabel?: string
  readonly confirmDisabled?: boolean
  /** The work goes on when the person turns away. */
  readonly dismissableWhileBusy?: boolean
  readonly note?: ReactNode
  readonly error?: ReactNode
  readonly onConfirm: () => void
  readonly onClose: () => void
}

/** Asks whether to go on, and can stay until what was confirmed is done. */
export function ConfirmModal(props: ConfirmModalProps) {
  const t = useTexts('shell')
  const { open, message, note, error, busy = false, onConfirm, onClose } = props
  const canConfirm = !busy && !props.confirmDisabled
  const isLocked = busy && !props.dismissableWhileBusy
  const confirmLabel = props.confirmLabel ?? t('confirm.confirm')
  useEnter(open && canConfirm, onConfirm)
  return (
    <Modal open={open} onClose={onClose} size="sm" width="min(420px, 92vw)" dismissible={!isLocked}>
      <ModalHeader
        title={<span className="confirm-title">{props.title ?? t('confirm.title')}</span>}
        onClose={onClose}
      />
      {(message || note || error) && (
        <ModalBody>
          <div className="paragraphs">
            {message && <ModalMessage>{message}</ModalMessage>}
            {note && <p className="confirm-note">{note}</p>}
            {error && <Callout variant="danger">{error}</Callout>}
          </div>
        </ModalBody>
      )}
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={isLocked} onClick={onClose}>
            {props.cancelLabel ?? t('common.cancel')}
          </Button>
        }
      >
        <Button
          variant={props.destructive ? 'danger-solid' : 'primary'}
          disabled={!canConfirm}
          // The dialog's answer is at hand: that is what the person opened it for.
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
          onClick={onConfirm}
        >
          {busy && <Spinner />}
          {busy ? (props.busyLabel ?? confirmLabel) : confirmLabel}
        </Button>
      </ModalFooter>
    </Modal>
  )
}

/** Enter confirms wherever the focus is, but for a button, which it presses. */
export function useEnter(isActive: boolean, onConfirm: () => void): void {
  const confirm = useEffectEvent(onConfirm)
  useEffect(() => {
    if (!isActive) return
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || isOfInputMethod(event)) return
      if (event.repeat) event.preventDefault()
      else if (!(event.target instanceof Element && event.target.closest('button'))) confirm()
    }
    // The Enter that opened the dialog is still on its way.
    const timer = setTimeout(() => window.addEventListener('keydown', onKeyDown, true), 0)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('keydown', onKeyDown, true)
    }
  }, [isActive])
}
