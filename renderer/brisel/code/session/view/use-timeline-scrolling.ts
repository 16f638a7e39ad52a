import { useLayoutEffect, useRef, useState, type RefObject } from 'react'
import type { ScrollStick } from '../../../components/transcript/scroll/use-scroll-stick'
import { takeNewSessionMark } from '../../data/new-session-marks'

/** Puts what the person has just written at the top, and follows what comes otherwise. */
export function useTimelineScrolling(
  stick: ScrollStick,
  sessionId: string,
  messageSeq: number,
): void {
  const before = useRef<number>(null)
  useLayoutEffect(() => {
    if (messageSeq < 0) return
    const isNew = before.current === null && takeNewSessionMark(sessionId)
    if (isNew) stick.anchorLastTurn('auto')
    else if (before.current === null) stick.scrollToBottom()
    else if (messageSeq > before.current) stick.anchorLastTurn()
    before.current = messageSeq
    // Only what was written moves it.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [sessionId, messageSeq])
}

/** Items that are drawn at first, and with each press for more. */
export const TIMELINE_WINDOW = 300

/** How many items are drawn. Earlier ones come in above what is being read without moving it. */
export function useEarlierItems(column: RefObject<HTMLElement | null>, stick: ScrollStick) {
  const [most, setMost] = useState(TIMELINE_WINDOW)
  const held = useRef<{ readonly row: HTMLElement; readonly top: number }>(null)
  useLayoutEffect(() => {
    const { row, top } = held.current ?? {}
    if (row && top !== undefined) stick.moveBy(row.offsetTop - top)
    // Only more items move it.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [most])
  const showEarlier = () => {
    const row = column.current?.querySelector<HTMLElement>('.user-turn, .answer-turn')
    held.current = row ? { row, top: row.offsetTop } : null
    stick.pause()
    setMost(most + TIMELINE_WINDOW)
  }
  return { most, showEarlier }
}
