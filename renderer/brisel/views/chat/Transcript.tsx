import { useEffect, useLayoutEffect, useMemo, useRef, useState, type RefObject } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button } from '../../../ui'
import type { DisplayMessage, TaskRecord } from '../../lib/turn/types'
import { latestArtifacts, LatestArtifactsContext } from './latest-artifacts'
import { MessageRow } from './MessageRow'
import { buildMessageRows, type AnswerRow, type TranscriptRow } from './message-rows'
import { chooseScrollAnchor, type ScrollAnchor } from './scroll/scroll-anchor'
import type { ScrollStick } from './scroll/useScrollStick'
import { useSameRecord } from '../../hooks/same-fields'
import { useTranscript } from './transcript-context'
import { useGrowingTail, useSettledMessages } from './useHistoryRows'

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
  const origin = task.renamedFrom ?? task.id
  const tail = useGrowingTail(rows.length, origin)
  const shown = useMemo(() => rows.slice(rows.length - tail), [rows, tail])
  const column = useRef<HTMLDivElement>(null)
  const turns = useTurnElements(shown, live)
  const artifacts = useLatestArtifacts(rows, live)
  useScrollPolicy({ task, settled, isStreaming, stick, pane })
  useOpenQuestion(column, stick, live)
  usePlaceWhileGrowing(column, stick, `${origin} ${shown[0]?.key}`)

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

const Rows = ({ rows }: { readonly rows: readonly TranscriptRow[] }) =>
  rows.map((row) => <MessageRow key={row.key} row={row} />)

const liveRow = (message: DisplayMessage): AnswerRow => ({
  kind: 'answer',
  key: `streaming:${message.id ?? 'live'}`,
  message,
  deleting: false,
  isLast: false,
  canDelete: false,
  reopenable: false,
  reply: null,
  isCutOff: false,
})

function useLatestArtifacts(rows: readonly TranscriptRow[], live: DisplayMessage | null) {
  const settled = useMemo(
    () => latestArtifacts(rows.filter((row) => row.kind === 'answer')),
    [rows],
  )
  return useSameRecord({ ...settled, ...latestArtifacts(live ? [liveRow(live)] : []) })
}

/** Elements in which answers stand that streamed here, by the keys of their rows. */
interface TurnPlaces {
  readonly isLive: boolean
  readonly count: number
  readonly taken: ReadonlyMap<string, string>
}

/**
 * The rows with the live one. When its turn ends, the stored answer takes the element in which it
 * streamed: nothing is drawn anew, and what the person opened or selected stays so.
 */
function useTurnElements(rows: readonly TranscriptRow[], live: DisplayMessage | null) {
  const [places, setPlaces] = useState<TurnPlaces>({ isLive: false, count: 0, taken: new Map() })
  const { isLive, count, taken } = places
  const livePlace = `live-${count}`
  if (live && !isLive) setPlaces({ isLive: true, count: count + 1, taken })
  if (!live && isLive) {
    const answer = rows.findLast(({ kind }) => kind === 'answer' || kind === 'user')
    const next = answer?.kind === 'answer' ? new Map(taken).set(answer.key, livePlace) : taken
    setPlaces({ isLive: false, count, taken: next })
  }
  // What was there when the task was opened lies apart, so that a frame of an answer passes it by.
  const [opened] = useState(() => new Set(rows.map(({ key }) => key)))
  const own = useMemo(() => rows.findLastIndex(({ key }) => opened.has(key)) + 1, [rows, opened])
  const settled = useMemo(
    () =>
      rows.slice(own).map((row) => <MessageRow key={taken.get(row.key) ?? row.key} row={row} />),
    [rows, own, taken],
  )
  const before = useMemo(() => <Rows rows={rows.slice(0, own)} />, [rows, own])
  return (
    <>
      {before}
      {live ? [...settled, <MessageRow key={livePlace} row={liveRow(live)} />] : settled}
    </>
  )
}

// --- Scrolling ------------------------------------------------------------------------------

interface ScrollPolicy {
  readonly task: TaskRecord
  readonly settled: readonly DisplayMessage[]
  readonly isStreaming: boolean
  readonly stick: ScrollStick
  readonly pane: boolean
}

/** Follows the conversation as messages come, unless the person reads elsewhere. */
function useScrollPolicy({ task, settled, isStreaming, stick, pane }: ScrollPolicy): void {
  const anchor = useRef<ScrollAnchor | null>(null)
  useLayoutEffect(() => {
    const decision = chooseScrollAnchor({
      taskId: task.id,
      renamedFrom: task.renamedFrom,
      messages: settled,
      previousAnchor: anchor.current,
      scrollHeight: stick.scrollRef.current?.scrollHeight ?? 0,
    })
    anchor.current = decision.anchor
    switch (decision.action) {
      case 'end':
        return stick.scrollToBottom()
      case 'sent':
        return pane ? stick.follow() : stick.anchorLastTurn()
      case 'follow':
        return stick.follow()
      case 'hold':
      // The rows that come in above hold the place themselves: they may come in several steps.
    }
    // Another stick is another box: only what the conversation holds moves it.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [task.id, settled.length, isStreaming])
}

/** A question that the agent asks now must be seen, and then what it makes of the answer. */
function useOpenQuestion(
  column: RefObject<HTMLElement | null>,
  stick: ScrollStick,
  live: DisplayMessage | null,
): void {
  const last = live?.steps?.findLast(({ badge }) => badge === 'AskUser')
  const openId = last?.badge === 'AskUser' && !last.data.answer ? last.id : null
  const card = useRef<Element>(null)
  useEffect(() => {
    if (openId !== null) card.current = column.current?.querySelector(OPEN_QUESTION) ?? null
    if (card.current) stick.reveal(card.current, openId === null ? 'bottom' : 'top')
    // oxlint-disable-next-line react/exhaustive-deps
  }, [openId])
}
const OPEN_QUESTION = '.ask:not(.is-answered)'

/** Older rows come in above what is being read without moving it. */
function usePlaceWhileGrowing(
  column: RefObject<HTMLElement | null>,
  stick: ScrollStick,
  firstKey: string,
): void {
  const before = useRef<{ readonly row: HTMLElement; readonly top: number } | null>(null)
  useLayoutEffect(() => {
    const held = before.current
    if (held?.row.isConnected) {
      if (stick.isStuck()) stick.scrollToBottom()
      else stick.moveBy(held.row.offsetTop - held.top)
    }
    const row = column.current?.querySelector<HTMLElement>('.user-turn, .answer-turn')
    before.current = row ? { row, top: row.offsetTop } : null
    // oxlint-disable-next-line react/exhaustive-deps
  }, [firstKey])
}

interface LoadEarlierProps {
  readonly isLoading: boolean
  readonly scrollRef: RefObject<HTMLElement | null>
}

const LOAD_WITHIN = '200px'

function LoadEarlier({ isLoading, scrollRef }: LoadEarlierProps) {
  const t = useTexts('chat')
  const { onLoadEarlierMessages } = useTranscript().handlers
  const button = useRef<HTMLButtonElement>(null)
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
