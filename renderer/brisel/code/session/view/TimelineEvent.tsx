/*
 * Draws the single events of the timeline: messages from the person and the agent, and the records
 * that fall between stretches of work. UserMessage and AgentMessage are components that a row can
 * place itself, while TimelineEvent looks up the event's type in a table of drawing functions.
 * Those functions aren't components and can't call hooks, so they take their words from a
 * translator shared by the module.
 */
import { memo, type ReactNode } from 'react'
import { recordsOf, textOf } from '../../../../../shared/json'
import { sharedTranslator, useTexts } from '../../../../lib/i18n'
import { Icon } from '../../../../ui'
import type { CodingEvent, CodingEventType } from '../../../api/coding/records/events'
import { MarkdownContent } from '../../../components/markdown/MarkdownContent'
import { TurnActions } from '../../../components/transcript/turns/TurnActions'
import { UserTurn } from '../../../components/transcript/turns/UserTurn'
import { noticeText } from '../timeline/readers'
import { ChildWorkCard } from './ChildWorkCard'
import { PlanCard } from './PlanSteps'
import { TimelineRecord } from './TimelineRecord'
import { TurnChanges } from './TurnChanges'
import '../../../components/transcript/turns/turns.css'

/** What the person wrote, with the files that went along. */
export const UserMessage = memo(function UserMessage({ event }: { readonly event: CodingEvent }) {
  const t = useTexts('code')
  // The name is all that a reader sees of an attachment, so one without a name is dropped. If none
  // is left, the whole block goes.
  const attachments = recordsOf(event.data['attachments']).filter(({ name }) => textOf(name))
  return (
    <UserTurn
      content={event.text}
      turnId={`code-${event.seq}`}
      attachments={
        attachments.length > 0 && (
          <div className="user-turn-attachments">
            {attachments.map(({ name, kind, path }) => (
              <span key={`${textOf(path)} ${textOf(name)}`} className="user-turn-attachment">
                <Icon of={kind === 'local_image' ? 'image' : 'doc'} size={14} />
                <span className="user-turn-attachment-name">{textOf(name)}</span>
              </span>
            ))}
          </div>
        )
      }
      actions={
        <TurnActions text={event.text} copyLabel={t('timeline.copyMessage')} align="right" />
      }
    />
  )
})

interface AgentMessageProps {
  readonly event: CodingEvent
  /** It ends its turn. */
  readonly isAnswer?: boolean
  /** What the turn changed. */
  readonly diff?: string
  readonly onOpenReview?: () => void
}

/**
 * Draws the agent's words as Markdown. Only an answer gets the copy action, while the changes
 * appear wherever a diff is passed. An answer counts as complete even if its event's phase doesn't
 * say so.
 */
export const AgentMessage = memo(function AgentMessage(props: AgentMessageProps) {
  const { event, isAnswer = false, diff, onOpenReview } = props
  const t = useTexts('code')
  return (
    <article className="code-agent-message" aria-label={t('timeline.agentMessageAriaLabel')}>
      <MarkdownContent
        id={`code-event-${event.seq}`}
        text={event.text}
        complete={isAnswer || event.phase === 'completed'}
        enableForms={false}
        animateStreamingWords={false}
      />
      {diff && <TurnChanges diff={diff} onOpenReview={onOpenReview} />}
      {isAnswer && (
        <div className="turn-foot">
          <TurnActions text={event.text} copyLabel={t('timeline.copyResponse')} isLast />
        </div>
      )}
    </article>
  )
})

/**
 * For the plain functions below. The components above have their own t from the hook, which hides
 * this one.
 */
const t = sharedTranslator('code')

function commandResult({ title, text, data }: CodingEvent): ReactNode {
  const isDelivered = data['delivery'] === 'confirmed'
  // The event's own title wins. These words stand in only where it is empty, and anything but a
  // confirmed delivery reads as rejected.
  const otherwise = t(`timeline.record.${isDelivered ? 'followUpDelivered' : 'requestRejected'}`)
  const icon = isDelivered ? 'check' : 'close'
  return <TimelineRecord icon={icon} title={title || otherwise} text={text} />
}

function sessionNotice(event: CodingEvent): ReactNode {
  const { title, data } = event
  // A busy folder has fixed words, and the event's own title and text aren't shown. Every other
  // notice keeps its title and gets its text through noticeText, which can put the server's words
  // in the page's language.
  return data['reason'] === 'folder_busy' ? (
    <TimelineRecord icon="list" title={t('timeline.record.folderBusy')} />
  ) : (
    <TimelineRecord
      icon="list"
      title={title || t('timeline.record.taskStatus')}
      text={noticeText(event)}
      tone={data['command'] === 'tests' ? 'warning' : undefined}
    />
  )
}

/**
 * A type without an entry draws nothing. The person's messages have none, because TimelineRow
 * sends them to UserMessage before it comes here.
 */
const DRAWN: Partial<Record<CodingEventType, (event: CodingEvent) => ReactNode>> = {
  agent_message: (event) => <AgentMessage event={event} />,
  plan: (event) => <PlanCard event={event} />,
  child_work: (event) => <ChildWorkCard event={event} />,
  // Those that were allowed are part of the work.
  approval: () => <TimelineRecord icon="close" title={t('timeline.record.approvalDenied')} />,
  command_result: commandResult,
  session: sessionNotice,
}

/** Whatever stands between the stretches of work, but for what the person wrote. */
export const TimelineEvent = memo(function TimelineEvent(props: { readonly event: CodingEvent }) {
  // The result is dropped on purpose: the table's functions use the shared translator. The hook
  // ties this memoized component to the texts, which its only prop, the event, says nothing about.
  useTexts('code')
  return DRAWN[props.event.type]?.(props.event)
})
