/*
 * Lays out the messages of a task as rows, with the one still streaming kept apart from the
 * settled ones. Settled messages become rows, a tail of those rows becomes the turns on the page,
 * and the live message joins them there. Earlier messages come in two steps: the tail first grows
 * over the rows at hand, and only then is more loaded. The scrolling hook gets the same settled
 * and live messages, and a key that tells which row stands on top.
 */
import { useLayoutEffect, useMemo, useRef, type RefObject } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button } from '../../../ui'
import type { TaskRecord } from '../../lib/turn/types'
import { loadEarlierMessages } from '../../state/data/history'
import { deletingMessages, useRunning, loadingEarlierIds } from '../../state/store/work'
import { LatestArtifactsContext, useLatestArtifacts } from './latest-artifacts'
import { MessageRow } from './MessageRow'
import { buildMessageRows } from './message-rows'
import { NextSteps } from './next-steps/NextStepChips'
import type { ScrollStick } from './scroll/use-scroll-stick'
import { useTranscriptScrolling } from './scroll/use-transcript-scrolling'
import { useTranscript } from '../chat/transcript-context'
import { useGrowingTail, useSettledMessages } from './use-history-rows'
import { useTurnElements } from './use-turn-elements'
import './transcript.css'

export interface TranscriptProps {
  readonly task: TaskRecord
  readonly stick: ScrollStick
}

/** A conversation, from its first message to what the agent does right now. */
export function Transcript({ task, stick }: TranscriptProps) {
  const t = useTexts('chat')
  const { pane } = useTranscript()
  const isInFlight = useRunning()(task.id)
  const deletingId = useStore(deletingMessages).get(task.id) ?? null
  const { live, settled } = useSettledMessages(task.messages)
  const isStreaming = live !== null
  // The live message is no dependency, only whether there is one: text that is added to it does
  // not by itself build all rows anew.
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
  // Stays the same when a task gets a new id: if a becomes b with renamedFrom a, it is a before
  // and after, so neither the tail nor firstKey takes it for another conversation.
  const origin = task.renamedFrom ?? task.id
  const tail = useGrowingTail(rows.length, origin)
  // Of 120 rows and a tail of 40 this keeps the last 40, from index 80 on. The tail must not
  // exceed the number of rows: 30 rows would give -10, which slice counts from the end, leaving
  // ten.
  const shown = useMemo(() => rows.slice(rows.length - tail), [rows, tail])
  const column = useRef<HTMLDivElement>(null)
  const turns = useTurnElements(shown, live)
  // Looks through all rows, not just the shown ones, so an artifact above the tail counts too.
  const artifacts = useLatestArtifacts(rows, live)
  const isEmpty =
    rows.length === 0 && after.length === 0 && !live && !isInFlight && !task.hasMoreMessages
  const firstKey = `${origin} ${shown[0]?.key}`
  useTranscriptScrolling({ task, settled, isStreaming, live, column, firstKey, stick, pane })

  // The status line at the bottom stays on the page even when empty, since screen readers announce
  // changes in a live region that is already there.
  return (
    <div className="chat-column chat-transcript-col" ref={column}>
      {task.hasMoreMessages && tail === rows.length && !pane && (
        <LoadEarlier taskId={task.id} scrollRef={stick.scrollRef} />
      )}
      <LatestArtifactsContext value={artifacts}>{turns}</LatestArtifactsContext>
      {isEmpty && !pane && task.messagesStatus === 'loaded' && (
        <p className="transcript-empty">{t('chatView.transcript.empty')}</p>
      )}
      <NextSteps task={task} isInFlight={isInFlight || isStreaming} />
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
  readonly taskId: string
  readonly scrollRef: RefObject<HTMLElement | null>
}

const LOAD_WITHIN = '200px'

function LoadEarlier({ taskId, scrollRef }: LoadEarlierProps) {
  const t = useTexts('chat')
  const isLoading = useStore(loadingEarlierIds).has(taskId)
  const button = useRef<HTMLButtonElement>(null)
  // Ends while a page loads and starts again afterwards. A new observer reports once at the start,
  // so if the button is still within reach the next page follows without any scrolling.
  useLayoutEffect(() => {
    // Without an IntersectionObserver the button still works by a click.
    if (isLoading || !button.current || typeof IntersectionObserver === 'undefined') return
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && void loadEarlierMessages(taskId, true),
      { root: scrollRef.current, rootMargin: `${LOAD_WITHIN} 0px 0px` },
    )
    observer.observe(button.current)
    return () => observer.disconnect()
  }, [isLoading, taskId, scrollRef])
  return (
    <div className="load-earlier">
      <Button
        ref={button}
        variant="subtle"
        size="sm"
        disabled={isLoading}
        onClick={() => void loadEarlierMessages(taskId)}
      >
        {t(isLoading ? 'chatView.transcript.loading' : 'chatView.transcript.loadEarlier')}
      </Button>
    </div>
  )
}
