import { useEffect, useLayoutEffect, useRef, type RefObject } from 'react'
import { isFailure } from '../../../lib/turn/history'
import type { DisplayMessage, TaskRecord } from '../../../lib/turn/types'
import { chooseScrollAnchor, type ScrollAnchor } from './scroll-anchor'
import type { ScrollStick } from './use-scroll-stick'

export interface TranscriptScrolling extends ScrollPolicy {
  /** Holds the rows. */
  readonly column: RefObject<HTMLElement | null>
  readonly live: DisplayMessage | null
  /** Names the first row that is drawn, and its conversation. */
  readonly firstKey: string
}

/** Moves the transcript with what comes into it. */
export function useTranscriptScrolling(props: TranscriptScrolling): void {
  const { column, stick, live, firstKey } = props
  useScrollPolicy(props)
  useOpenQuestion(column, stick, live)
  useGrowingLog(props)
  useEndNotice(props)
  usePlaceWhileGrowing(column, stick, firstKey)
}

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
    // A new task opens with its message alone. That counts as sent once its turn begins.
    const isBeginning = !anchor.current && !isStreaming && settled.length === 1 && !settled[0]?.id
    anchor.current = isBeginning ? { ...decision.anchor, messageCount: 0 } : decision.anchor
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

const OPEN_QUESTION = '.ask:not(.is-answered)'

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

/** Steps that no longer fit pull the view along, or nobody would see what goes on. */
function useGrowingLog({ column, stick, live }: TranscriptScrolling): void {
  const count = live?.steps?.length ?? 0
  useEffect(() => {
    const log = count > 0 && [...(column.current?.querySelectorAll('.log') ?? [])].at(-1)
    if (!log || log.matches('[data-asking="true"]')) return
    if (stick.endsBelow(log)) stick.reveal(log, 'bottom')
    // oxlint-disable-next-line react/exhaustive-deps
  }, [count])
}

/** Why an answer ends here, and the way on, must be seen whole by those who see its end. */
function useEndNotice({ column, stick, settled }: TranscriptScrolling): void {
  const last = settled.at(-1)
  const hasFailed = isFailure(last)
  const isNoted = hasFailed || Boolean(last?.incompleteReason)
  useEffect(() => {
    if (!isNoted) return
    const turn = [...(column.current?.querySelectorAll('.answer-turn') ?? [])].at(-1)
    const notice = hasFailed ? turn : turn?.querySelector('.callout')
    const end = stick.scrollRef.current?.getBoundingClientRect().bottom ?? 0
    if (notice && notice.getBoundingClientRect().top < end) stick.reveal(notice)
    // oxlint-disable-next-line react/exhaustive-deps
  }, [isNoted, hasFailed])
}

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
