/*
 * Draws the conversation of a task from its live events. The events are folded into items, the
 * last of these are kept for display, and those are grouped into turns, each entry becoming a row.
 * Below the rows stands the state of the task: loading, running, or how it came out. The whole
 * list of items, not just the part on display, still serves to find answers, the last message and
 * the current plan.
 */
import { memo, useMemo, useRef } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, Spinner } from '../../../../ui'
import type { CodingSession } from '../../../api/coding/records/session'
import { ChatScroller } from '../../../components/transcript/scroll/ChatScroller'
import { useScrollStick } from '../../../components/transcript/scroll/use-scroll-stick'
import { isRecoverable } from '../../../lib/code-tasks/run-state'
import { isCodeTaskActive } from '../../../lib/code-tasks/status'
import { planStepPosition, runningLabel } from '../activity/summary'
import { useCodeEvents } from '../live/use-code-session-live'
import type { TimelineItem } from '../timeline/fold'
import { finalAnswerSeqs, groupTimelineTurns, type TimelineEntry } from '../timeline/turns'
import { currentPlan, lastMessage, liveEvents } from './current-turn'
import { RunningIndicator } from './RunningIndicator'
import { TaskOutcome } from './TaskOutcome'
import { TimelineRow } from './TimelineRow'
import { TurnEndAnnouncer } from './TurnEndAnnouncer'
import { useLastItems } from './use-last-items'
import { useTimelineItems } from './use-timeline-items'
import { useHeldPlace, useTimelineScrolling } from './use-timeline-scrolling'
import '../../../components/transcript/transcript.css'
import './timeline.css'
import '../../../components/transcript/turns/turns.css'

interface CodeTimelineProps {
  readonly session: CodingSession
  /** The person has just asked for it. */
  readonly isReopening?: boolean
  readonly onOpenReview?: () => void
}

/** Leaves out the failure that a notice above the composer tells. */
function withoutEvent(
  items: readonly TimelineItem[],
  seq: number | undefined,
): readonly TimelineItem[] {
  // Hands back the same array, so nothing is copied in the usual case that no failure is told
  // elsewhere.
  if (seq === undefined) return items
  // Only the group that holds the event is copied; other items keep their identity.
  return items.map((item) =>
    item.kind === 'activity' && item.events.some((event) => event.seq === seq)
      ? { ...item, events: item.events.filter((event) => event.seq !== seq) }
      : item,
  )
}

/**
 * Counts items before they are grouped. A finished turn puts several of them into one entry, so
 * there can be far fewer rows than this.
 */
const ITEMS_AT_ONCE = 300

const idOf = ({ id }: TimelineItem): number => id

/** A message stays the same row when it turns out to be the answer. */
const keyOf = ({ kind, id }: TimelineEntry): string =>
  kind === 'worked' ? `worked-${id}` : String(id)

/** The talk of a code task: what was asked, how the agent works on it, and what it says. */
export const CodeTimeline = memo(function CodeTimeline(props: CodeTimelineProps) {
  const { session, isReopening = false, onOpenReview } = props
  const { id, status } = session
  const t = useTexts('code')
  const stick = useScrollStick()
  const column = useRef<HTMLDivElement>(null)
  const { events, latestEvents, isLoading } = useCodeEvents(id)
  const items = useTimelineItems(events, id)
  const { shown, earlier, showEarlier } = useLastItems(items, idOf, ITEMS_AT_ONCE)
  // Gets the number of items held back, which shrinks when earlier ones are shown.
  const holdPlace = useHeldPlace(column, stick, items.length - shown.length)
  // While the task is active, its newest message is not yet an answer and the work of the last
  // turn stays unfolded.
  const isActive = isCodeTaskActive(status)
  // Stays undefined unless the task is recoverable, and then the failure remains in its group.
  const toldError = isRecoverable(session) ? latestEvents.error?.latest.seq : undefined
  const entries = useMemo(() => {
    const answers = finalAnswerSeqs(items, isActive)
    // The cut may fall inside a turn and leave its question out. The duration of that turn is then
    // measured from its first item on display, so it can grow when earlier items are shown.
    return groupTimelineTurns(withoutEvent(shown, toldError), answers)
  }, [items, shown, isActive, toldError])

  // Where there is no message yet, the number below falls back to -1 and the start time is not a
  // number, for which the running line draws no clock.
  const message = lastMessage(items)
  useTimelineScrolling(stick, id, message?.seq ?? -1)
  return (
    <>
      <TurnEndAnnouncer {...{ session, entries, isLoading }} />
      <ChatScroller stick={stick} className="transcript code-transcript">
        <div className="chat-column" ref={column}>
          {earlier > 0 && (
            <div className="load-earlier">
              <Button
                variant="subtle"
                size="sm"
                onClick={() => {
                  // Has to come before the next call, while the column still has the height it had
                  // without the earlier rows.
                  holdPlace()
                  showEarlier()
                }}
              >
                {t('timeline.showEarlier', { count: earlier })}
              </Button>
            </div>
          )}
          {entries.map((entry) => (
            <TimelineRow
              key={keyOf(entry)}
              entry={entry}
              isLast={entry === entries.at(-1)}
              onOpenReview={onOpenReview}
            />
          ))}
          <div className="answer-turn timeline-row" data-kind="state">
            {isLoading ? (
              <output className="timeline-loading">
                <Spinner /> {t('codeView.restoringTask')}
              </output>
            ) : (
              <>
                {status === 'running' && (
                  <RunningIndicator
                    label={runningLabel(session, liveEvents(items))}
                    step={planStepPosition(currentPlan(items))}
                    startedAt={Date.parse(message?.timestamp ?? '')}
                  />
                )}
                <TaskOutcome {...{ session, latestEvents, isReopening }} />
              </>
            )}
          </div>
        </div>
      </ChatScroller>
    </>
  )
})
