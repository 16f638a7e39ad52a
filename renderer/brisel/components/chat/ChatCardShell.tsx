import type { ComponentPropsWithRef, ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { ActionBar, cx, Icon } from '../../../ui'
import type { CardActions } from './card-actions'
import './chat-cards.css'

const TONES = {
  notice: { icon: 'alert', text: 'cardShell.notice' },
  question: { icon: 'help', text: 'cardShell.question' },
} as const

export interface ChatCardShellProps extends Omit<ComponentPropsWithRef<'section'>, 'title'> {
  readonly tone?: keyof typeof TONES
  /** Names the kind of card in place of the tone's own words; false for no such line. */
  readonly kind?: ReactNode
  readonly title?: ReactNode
  readonly actions?: CardActions
  readonly footer?: ReactNode
}

/** The frame of what waits for the person: the agent's questions, and notices of what went wrong. */
export function ChatCardShell(props: ChatCardShellProps) {
  const { tone = 'notice', kind, title, actions, footer, className, children, ...rest } = props
  const t = useTexts('chat')
  const { icon, text } = TONES[tone]
  return (
    <section className={cx('chat-card-shell', className)} data-tone={tone} {...rest}>
      {kind !== false && (
        <p className="chat-card-kind">
          <Icon of={icon} size={14} />
          {kind || t(text)}
        </p>
      )}
      {title && <p className="chat-card-title">{title}</p>}
      {children}
      {actions && <ActionBar size="sm" {...actions} />}
      {footer}
    </section>
  )
}

/**
 * A fact in a card: what it is, and its value.
 * @public for the connector screens
 */
export function CardFieldRow(props: { readonly label: string; readonly children: ReactNode }) {
  return (
    <div className="card-field-row">
      <span>{props.label}</span>
      <span>{props.children}</span>
    </div>
  )
}
