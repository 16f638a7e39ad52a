import { memo, type ReactNode } from 'react'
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
  readonly onOpenReview?: () => void
}

const Row = ({ kind, children }: { readonly kind: string; readonly children: ReactNode }) => (
  <div className="answer-turn timeline-row" data-kind={kind}>
    {children}
  </div>
)

/** One entry of the timeline, at the height of the column. */
export const TimelineRow = memo(function TimelineRow({ entry, onOpenReview }: TimelineRowProps) {
  switch (entry.kind) {
    case 'worked':
      return (
        <Row kind="activity">
          <LogFold label={entry.label}>
            <WorkedItems items={entry.items} />
          </LogFold>
        </Row>
      )
    case 'activity':
      return activitySteps(entry.events).length === 0 ? null : (
        <Row kind="activity">
          <ActivityGroup events={entry.events} />
        </Row>
      )
    case 'event':
    case 'answer': {
      const { event } = entry
      if (event.type === 'user_message') return <UserMessage event={event} />
      const answer = entry.kind === 'answer' && { diff: entry.diff?.text, onOpenReview }
      return (
        <Row kind={event.type}>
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

/** How the agent came to its answer. */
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
