import type { DisplayMessage } from '../../../lib/turn/types'

/** What the transcript held when it was last laid out. */
export interface ScrollAnchor {
  readonly taskId: string
  readonly firstKey: string | null
  readonly messageCount: number
  readonly scrollHeight: number
}

export interface AnchorDecision {
  /**
   * `follow` the end if the person is there; `hold` what is on the screen while older messages come in
   * above it; put the message just `sent` at the top; or go to the `end` of another conversation.
   */
  readonly action: 'follow' | 'hold' | 'sent' | 'end'
  readonly isPrepend: boolean
  readonly scrollHeightDelta: number
  readonly anchor: ScrollAnchor
}

export interface AnchorSituation {
  readonly taskId: string
  /** The id that the task had until now. */
  readonly renamedFrom?: string | null
  /** Without the live row. */
  readonly messages: readonly DisplayMessage[]
  readonly previousAnchor: ScrollAnchor | null
  readonly scrollHeight: number
}

export function chooseScrollAnchor(now: AnchorSituation): AnchorDecision {
  const { taskId, renamedFrom = null, messages, previousAnchor: before, scrollHeight } = now
  const firstKey = messages[0]?.id ?? null
  const anchor = { taskId, firstKey, messageCount: messages.length, scrollHeight }
  const isSameTask = before?.taskId === taskId || (before && before.taskId === renamedFrom)
  if (!before || !isSameTask)
    return { action: 'end', isPrepend: false, scrollHeightDelta: 0, anchor }
  const grew = before.messageCount < messages.length
  if (grew && before.firstKey && firstKey && before.firstKey !== firstKey) {
    const scrollHeightDelta = scrollHeight - before.scrollHeight
    return { action: 'hold', isPrepend: true, scrollHeightDelta, anchor }
  }
  const wasSent = messages.slice(before.messageCount).some(({ role }) => role === 'user')
  const action = grew && wasSent ? 'sent' : 'follow'
  return { action, isPrepend: false, scrollHeightDelta: 0, anchor }
}
