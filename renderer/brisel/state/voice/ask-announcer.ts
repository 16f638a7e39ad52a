/** Tells somebody on a call what their tasks wait for, unless they have answered by then. */
import { pendingAsks, spokenAskPrompt, type PendingAsk } from '../../lib/voice/pending-asks'
import { agentLabel } from '../store/server'
import { findTask } from '../store/tasks'
import { currentIdOf, liveSteps, workOf } from '../store/work'
import type { CallBackNews } from './call-backs'

const GRACE_MS = 1500

export const pendingIn = (taskId: string): readonly PendingAsk[] =>
  pendingAsks(liveSteps(workOf(taskId)))

/** @param tell hears of each question once */
export function createAskAnnouncer(tell: (news: CallBackNews) => void, graceMs = GRACE_MS) {
  const seen = new Set<string>()
  return {
    /** Looks at a task that works for the call. */
    note(taskId: string): void {
      for (const ask of pendingIn(taskId)) {
        if (seen.has(ask.questionId)) continue
        seen.add(ask.questionId)
        const isDue = () =>
          pendingIn(taskId).some(({ questionId }) => questionId === ask.questionId)
        setTimeout(() => {
          if (!isDue()) return
          const title = findTask(currentIdOf(taskId))?.title ?? ''
          tell({ text: spokenAskPrompt(ask, agentLabel.get(), title), asks: true, isDue })
        }, graceMs)
      }
    },
  }
}
