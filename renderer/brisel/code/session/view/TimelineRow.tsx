/*
 * Turns one timeline entry into a row, choosing the component by the entry's kind and, for events
 * and answers, by the event's type. Work that led to an answer is folded under one label, and its
 * items are drawn by the same ActivityGroup and TimelineEvent that serve entries outside the fold.
 * Activity without steps to show leaves no row behind.
 */
import { memo, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { cx } from '../../../../ui'
import type { TimelineItem } from '../timeline/fold'
import { activitySteps } from '../timeline/steps'
import type { TimelineEntry } from '../timeline/turns'
import { ActivityGroup } from './ActivityGroup'
import { LogFold } from './LogFold'
import { AgentMessage, TimelineEvent, UserMessage } from './TimelineEvent'
import './timeline.css'
import '../../../components/transcript/turns/turns.css'

interface TimelineRowProps {
  readonly entry: TimelineEntry
  readonly isLast: boolean
  readonly onOpenReview?: () => void
}

interface RowProps {
  readonly kind: string
  readonly isLast?: boolean
  readonly children: ReactNode
}

/**
 * The kind ends up in data-kind, so it is the event's type for events but 'activity' for both
 * kinds of work.
 */
const Row = ({ kind, isLast = false, children }: RowProps) => (
  <div className={cx('answer-turn timeline-row', isLast && 'is-last')} data-kind={kind}>
    {children}
  </div>
)

/** One entry of the timeline, at the height of the column. */
export const TimelineRow = memo(function TimelineRow(props: TimelineRowProps) {
  const { entry, isLast, onOpenReview } = props
  switch (entry.kind) {
    case 'worked':
      return (
        <Row kind="activity">
          <WorkedFor {...entry} />
        </Row>
      )
    case 'activity':
      // Events can be there and still give no steps. Without this check an empty row would take up
      // room in the column.
      return activitySteps(entry.events).length === 0 ? null : (
        <Row kind="activity">
          <ActivityGroup events={entry.events} />
        </Row>
      )
    case 'event':
    case 'answer': {
      const { event } = entry
      // Returned without a Row, so isLast has no effect on what the person wrote.
      if (event.type === 'user_message') return <UserMessage event={event} />
      // False for a plain event, and spreading false adds no props. Only an answer therefore
      // carries the turn's diff and the way to the review, and isAnswer below is read from the
      // same value.
      const answer = entry.kind === 'answer' && { diff: entry.diff?.text, onOpenReview }
      return (
        <Row kind={event.type} isLast={isLast}>
          {event.type === 'agent_message' ? (
            <AgentMessage event={event} isAnswer={answer !== false} {...answer} />
          ) : (
            <TimelineEvent event={event} />
          )}
        </Row>
      )
    }
  }
})

type Worked = Extract<TimelineEntry, { readonly kind: 'worked' }>

/** How the agent came to its answer. */
function WorkedFor({ duration, items }: Pick<Worked, 'duration' | 'items'>) {
  const t = useTexts('code')
  return (
    <LogFold label={duration ? t('timeline.workedFor', { duration }) : t('timeline.worked')}>
      <WorkedItems items={items} />
    </LogFold>
  )
}

/**
 * An agent message in here goes through TimelineEvent, which passes no isAnswer or diff, so it
 * shows neither actions nor changes. Those belong to the answer below the fold.
 */
const WorkedItems = ({ items }: { readonly items: readonly TimelineItem[] }) =>
  items.map((item) => {
    if (item.kind === 'event') {
      return (
        <div key={item.id} className="worked-item" data-kind={item.event.type}>
          <TimelineEvent event={item.event} />
        </div>
      )
    }
    return activitySteps(item.events).length === 0 ? null : (
      <div key={item.id} className="worked-item" data-kind="activity">
        <ActivityGroup events={item.events} />
      </div>
    )
  })
