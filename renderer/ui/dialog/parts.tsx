/*
 * Lays out the inside of a dialog: header, message, sections, body and footer. The header and the
 * message read the ids that Modal hands down through ModalContext and put them on their own
 * elements, and that is how the dialog finds its name and description. The other parts take
 * nothing from the context and only arrange what they are given.
 */
import { type CSSProperties, type ReactNode, use } from 'react'
import { useTexts } from '../../lib/i18n'
import { Button } from '../button/Button'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import { ModalContext } from './context'
import './modal.css'

export interface ModalHeaderProps {
  /**
   * Goes on the heading, while the dialog's own title id sits on a span inside it. A caller can
   * thus point `labelledBy` at the heading without taking the other id away.
   */
  readonly id?: string
  readonly title?: ReactNode
  /**
   * Carries the same id as ModalMessage, so a dialog should have one or the other, or the id
   * stands twice on the page.
   */
  readonly subtitle?: ReactNode
  readonly onClose?: () => void
  readonly right?: ReactNode
  readonly leading?: ReactNode
}

/**
 * A plain truth test would drop a 0, which is content here. `false` counts as empty so that
 * callers can write `condition && <Button />`.
 */
const isEmpty = (content: ReactNode) =>
  content === undefined || content === null || content === false || content === ''

export function ModalHeader({ id, title, subtitle, onClose, right, leading }: ModalHeaderProps) {
  const t = useTexts('shell')
  // Outside a Modal the context's default applies: the ids are undefined, and the close button
  // depends on `onClose` alone.
  const { dismissible, titleId, messageId } = use(ModalContext)
  const close = t('ui.modal.close')
  return (
    <header className="modal-header">
      {leading}
      <div className="grow">
        {!isEmpty(title) && (
          <h2 id={id} className="s-h3 cut">
            <span id={titleId}>{title}</span>
          </h2>
        )}
        {!isEmpty(subtitle) && (
          <div className="modal-subtitle" id={messageId}>
            {subtitle}
          </div>
        )}
      </div>
      {right}
      {onClose && dismissible && (
        <Button
          variant="subtle"
          size="sm"
          icon
          title={close}
          aria-label={close}
          data-modal-close=""
          onClick={onClose}
        >
          <Icon of="close" size={14} />
        </Button>
      )}
    </header>
  )
}

/** What a dialog without a subtitle has to say. It is read out together with the title. */
export const ModalMessage = ({ children }: { readonly children: ReactNode }) => (
  <p id={use(ModalContext).messageId}>{children}</p>
)

export interface ModalSectionProps {
  readonly children?: ReactNode
  /** Without space below, for a row of tabs. */
  readonly flush?: boolean
  readonly style?: CSSProperties
}

/** @public for dialogs with a toolbar or tabs */
export function ModalSection({ children, flush = false, style }: ModalSectionProps) {
  return (
    <div className={cx('modal-section', flush && 'flush')} style={style}>
      {children}
    </div>
  )
}

export interface ModalBodyProps {
  readonly children?: ReactNode
  readonly padding?: CSSProperties['padding']
  readonly background?: string
  readonly style?: CSSProperties
}

export function ModalBody({ children, padding, background, style }: ModalBodyProps) {
  // `style` is spread last, so a padding or background in it wins over the props of that name.
  return (
    <div className="modal-body" style={{ padding, background, ...style }}>
      {children}
    </div>
  )
}

export interface ModalFooterProps {
  readonly children?: ReactNode
  /** Stands at the other end, away from the actions. */
  readonly cancel?: ReactNode
  /**
   * Counts only without `cancel`; with it, the inline style is the caller's `style` alone.
   */
  readonly align?: CSSProperties['justifyContent']
  readonly style?: CSSProperties
}

export function ModalFooter({ children, cancel, align = 'flex-end', style }: ModalFooterProps) {
  // With nothing to set apart, the actions are direct children of the footer, so `align` places
  // them themselves. Otherwise they are grouped in one div opposite `cancel`.
  if (isEmpty(cancel)) {
    return (
      <footer className="modal-footer" style={{ justifyContent: align, ...style }}>
        {children}
      </footer>
    )
  }
  return (
    <footer className="modal-footer" style={style}>
      {cancel}
      <div className="modal-actions">{children}</div>
    </footer>
  )
}
