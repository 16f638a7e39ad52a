import { useLayoutEffect, useRef, type RefObject } from 'react'
import type { ScrollStick } from '../../../components/transcript/scroll/use-scroll-stick'
import { takeNewSessionMark } from './new-session-marks'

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

/**
 * Answers what to call before earlier rows come in: what is being read then stays where it is.
 * @param earlier changes with them
 */
export function useHeldPlace(
  column: RefObject<HTMLElement | null>,
  stick: ScrollStick,
  earlier: number,
): () => void {
  const held = useRef<{ readonly row: HTMLElement; readonly top: number }>(null)
  useLayoutEffect(() => {
    if (held.current) stick.moveBy(held.current.row.offsetTop - held.current.top)
    held.current = null
    // Only earlier rows move it.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [earlier])
  return () => {
    const row = column.current?.querySelector<HTMLElement>('.user-turn, .answer-turn')
    held.current = row ? { row, top: row.offsetTop } : null
    stick.pause()
  }
}
