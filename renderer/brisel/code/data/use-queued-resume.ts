import { useEffect, useRef } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { codingApi } from '../../api/coding/client'
import type { CodingSession } from '../../api/coding/records/session'
import { refusalStatus } from '../../api/core'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { refreshLiveSession } from '../session/live/use-code-session-live'
import { taskActionError } from './task-actions'

const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 30_000
/** Nothing waits any more: another window was faster, or the server itself. */
const NOTHING_QUEUED = 409

/** Tries until the server has taken the instruction, or the returned function is called. */
function resume(taskId: string, instructionId: string, onSettled: () => void): () => void {
  let isWanted = true
  let timer: ReturnType<typeof setTimeout> | undefined
  const attempt = async (pause: number) => {
    try {
      await codingApi.runQueued(taskId, instructionId)
    } catch (failure) {
      if (refusalStatus(failure) !== NOTHING_QUEUED) {
        if (!isWanted) return
        taskActionError.set(messageOf(failure, sharedTranslator('code')('queuedResume.failed')))
        timer = setTimeout(() => void attempt(Math.min(pause * 2, LONGEST_PAUSE_MS)), pause)
        return
      }
    }
    onSettled()
    if (isWanted) await refreshLiveSession()
  }
  void attempt(FIRST_PAUSE_MS)
  return () => {
    isWanted = false
    clearTimeout(timer)
  }
}

/** Lets the open task go on with what the person has queued, once the turn before it has ended. */
export function useQueuedResume(session: CodingSession | null): void {
  const taskId = session?.id
  const instructionId = session?.queued_instructions[0]?.id
  const isResting = session !== null && !isCodeTaskActive(session.status)
  const settled = useRef<string>(null)
  useEffect(
    () => () => {
      settled.current = null
    },
    [taskId],
  )
  useEffect(() => {
    if (!taskId || !instructionId || !isResting || settled.current === instructionId) return
    return resume(taskId, instructionId, () => {
      settled.current = instructionId
    })
  }, [taskId, instructionId, isResting])
}
