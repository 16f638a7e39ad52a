/** Tells somebody on a call what their tasks wait for, unless they have answered by then. */
import { pendingAsks, spokenAskPrompt, type PendingAsk } from '../../lib/voice/pending-asks'
import { agentLabel } from '../store/server'
import { findTask } from '../store/tasks'
import { currentIdOf, liveSteps, workOf } from '../store/work'
import type { CallBackNews } from './call-backs'

const GRACE_MS = 1500

export const pendingIn = (taskId: string): readonly PendingAsk[] =>
  pendingAsks(liveSteps(workOf(taskId)))

function newsOf(taskId: string, ask: PendingAsk): CallBackNews {
  const title = findTask(currentIdOf(taskId))?.title ?? ''
  return {
    text: spokenAskPrompt(ask, agentLabel.get(), title),
    asks: true,
    isDue: () => pendingIn(taskId).some(({ questionId }) => questionId === ask.questionId),
  }
}

/** @param tell hears of each question once */
export function createAskAnnouncer(tell: (news: CallBackNews) => void, graceMs = GRACE_MS) {
  const seen = new Set<string>()
  const told = new Set<string>()
  return {
    /** Looks at a task that works for the call. */
    note(taskId: string): void {
      for (const ask of pendingIn(taskId)) {
        if (seen.has(ask.questionId)) continue
        seen.add(ask.questionId)
        setTimeout(() => {
          const news = newsOf(taskId, ask)
          if (!news.isDue?.()) return
          told.add(ask.questionId)
          tell(news)
        }, graceMs)
      }
    },
    /** What a task still waits for, although the person was told. */
    unanswered: (taskId: string): readonly CallBackNews[] =>
      pendingIn(taskId)
        .filter(({ questionId }) => told.has(questionId))
        .map((ask) => newsOf(taskId, ask)),
  }
}
