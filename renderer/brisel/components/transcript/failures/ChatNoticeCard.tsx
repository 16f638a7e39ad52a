/*
 * Draws a notice as a chat card: its buttons become card actions, its body a paragraph, and any
 * children follow below. A notice that is news is also spoken to screen readers as urgent text,
 * title first and body after it. The line for a turn that is reconnecting stands apart, to be
 * passed in as a child.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx, SpokenText } from '../../../../ui'
import { toCardActions, type CardButton } from '../../chat/card-actions'
import { ChatCardShell } from '../../chat/ChatCardShell'
import type { Notice } from './notice'
import '../../chat/steps/steps.css'
import '../../chat/chat-cards.css'
import './failures.css'

/**
 * A notice's actions only name ways on and can't be clicked, so callers hand over finished buttons
 * in their place.
 */
export interface ChatNoticeCardProps extends Omit<Notice, 'actions'> {
  readonly buttons?: readonly CardButton[]
  /** Told at once to those who hear the page. */
  readonly isNews?: boolean
  /** Its button says for how long. */
  readonly isCounting?: boolean
  readonly children?: ReactNode
}

/** Stands where the answer would. */
export function ChatNoticeCard(props: ChatNoticeCardProps) {
  const { kind, title, body, buttons = [], isNews = false, isCounting, children } = props
  return (
    <ChatCardShell
      className={cx('notice-card', isCounting && 'is-counting')}
      kind={kind}
      title={title}
      actions={toCardActions(buttons)}
    >
      {body && <p>{body}</p>}
      {isNews && <SpokenText urgent>{[title, body].filter(Boolean).join('. ')}</SpokenText>}
      {children}
    </ChatCardShell>
  )
}

export function ReconnectingIndicator() {
  const t = useTexts('chat')
  return (
    <output className="chat-reconnecting">
      {t('chatView.reconnecting')}
      <span className="log-dots" aria-hidden="true" />
    </output>
  )
}
