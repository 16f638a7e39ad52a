/*
 * Draws a conversation from three parts: the settled rows, the live message and the rows that
 * follow them. Settled messages become rows, of which a growing tail is shown, and the scrolling
 * hook is told of everything that can change the height. Once the tail covers all loaded rows, a
 * button at the top asks for earlier messages, by click or when it comes near the visible part.
 */
import { useLayoutEffect, useMemo, useRef, type RefObject } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button } from '../../../ui'
import type { TaskRecord } from '../../lib/turn/types'
import { LatestArtifactsContext, useLatestArtifacts } from './latest-artifacts'
import { MessageRow } from './MessageRow'
import { buildMessageRows } from './message-rows'
import type { ScrollStick } from './scroll/useScrollStick'
import { useTranscriptScrolling } from './scroll/useTranscriptScrolling'
import { useTranscript } from './transcript-context'
import { useGrowingTail, useSettledMessages } from './useHistoryRows'
import { useTurnElements } from './useTurnElements'

export interface TranscriptProps {
  readonly task: TaskRecord
  readonly stick: ScrollStick
  readonly isInFlight: boolean
  readonly deletingId: string | null
  readonly isLoadingEarlier: boolean
}

/** A conversation, from its first message to what the agent does right now. */
export function Transcript(props: TranscriptProps) {
  const { task, stick, isInFlight, deletingId, isLoadingEarlier } = props
  const t = useTexts('chat')
  const { handlers, pane } = useTranscript()
  const { live, settled } = useSettledMessages(task.messages)
  const isStreaming = live !== null
  // Depends on whether an answer streams, not on `live` itself. While `settled` stays the same
  // object, new frames of the answer do not build the rows again.
  const { rows, after } = useMemo(
    () =>
      buildMessageRows({
        messages: settled,
        notices: task.usageNotices,
        isStreaming,
        isInFlight,
        deletingId,
        taskId: task.id,
      }),
    [settled, task.usageNotices, task.id, isStreaming, isInFlight, deletingId],
  )
  // A renamed task goes on under its earlier id, so the tail and the first key do not take the new
  // name for another conversation.
  const origin = task.renamedFrom ?? task.id
  const tail = useGrowingTail(rows.length, origin)
  // Cuts from the front, so the newest rows stay: 50 rows with a tail of 20 give `slice(30)`, and
  // a tail of 50 gives them all.
  const shown = useMemo(() => rows.slice(rows.length - tail), [rows, tail])
  const column = useRef<HTMLDivElement>(null)
  const turns = useTurnElements(shown, live)
  // Looks at all rows rather than the shown ones, so the result does not depend on how far the
  // tail has grown.
  const artifacts = useLatestArtifacts(rows, live)
  // Changes when rows come in above or another conversation opens, but not when one is added at
  // the end of the same tail start. Without rows it ends in "undefined", which still is a stable
  // key.
  const firstKey = `${origin} ${shown[0]?.key}`
  useTranscriptScrolling({ task, settled, isStreaming, live, column, firstKey, stick, pane })

  // Rows that are loaded but not drawn come first: with 50 rows and a tail of 20 there is no
  // button yet, even if the task has more messages.
  return (
    <div className="chat-column chat-transcript-col" ref={column}>
      {task.hasMoreMessages && tail === rows.length && handlers.onLoadEarlierMessages && (
        <LoadEarlier isLoading={isLoadingEarlier} scrollRef={stick.scrollRef} />
      )}
      <LatestArtifactsContext value={artifacts}>{turns}</LatestArtifactsContext>
      {after.map((row) => (
        <MessageRow key={row.key} row={row} />
      ))}
      <span className="unseen" aria-live="polite" data-testid="delete-turn-status">
        {deletingId !== null && t('chatView.transcript.deletingExchange')}
      </span>
    </div>
  )
}

interface LoadEarlierProps {
  readonly isLoading: boolean
  readonly scrollRef: RefObject<HTMLElement | null>
}

/**
 * How far above the visible part the button already counts as seen, so that loading can begin
 * before the person reaches it.
 */
const LOAD_WITHIN = '200px'

function LoadEarlier({ isLoading, scrollRef }: LoadEarlierProps) {
  const t = useTexts('chat')
  const { onLoadEarlierMessages } = useTranscript().handlers
  const button = useRef<HTMLButtonElement>(null)
  // No observer runs while a page loads. When `isLoading` turns false a new one is made, and an
  // observer reports its target once right after it starts. A button that is still near thus loads
  // the next page without any scrolling. Without `IntersectionObserver` the click remains.
  useLayoutEffect(() => {
    if (isLoading || !button.current || typeof IntersectionObserver === 'undefined') return
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && onLoadEarlierMessages?.({ auto: true }),
      { root: scrollRef.current, rootMargin: `${LOAD_WITHIN} 0px 0px` },
    )
    observer.observe(button.current)
    return () => observer.disconnect()
  }, [isLoading, onLoadEarlierMessages, scrollRef])
  return (
    <div className="load-earlier">
      <Button
        ref={button}
        variant="subtle"
        size="sm"
        disabled={isLoading}
        onClick={() => onLoadEarlierMessages?.()}
      >
        {t(isLoading ? 'chatView.transcript.loading' : 'chatView.transcript.loadEarlier')}
      </Button>
    </div>
  )
}
