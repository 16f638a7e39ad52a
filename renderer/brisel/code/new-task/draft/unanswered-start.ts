/**
 * A wish stays where it was written until the server says that its task has begun. When the page goes before
 * that, in whatever way, the next one looks for the task: nobody shall begin it a second time.
 */
import { pageRecords } from '../../../../lib/drafts/page-records'
import { pause } from '../../../../lib/pause'
import { codingApi } from '../../../api/coding/client'
import { userMessageHistory } from '../../../lib/code-tasks/session'
import { parseTime } from '../../../lib/turn/parse-time'
import { readTaskDraft } from '../../composer/task-draft'
import { clearNewTaskPrompt, NEW_TASK } from './use-new-task-prompt'

const records = pageRecords('vekko.codeTaskStart.', Math.random().toString(36).slice(2))

/** The server's clock is this one's, but rounded. */
const CLOCK_STEP_MS = 2000
const TRY_AGAIN_MS = 1000
const MOST_TRIES = 30

/** Remembers that a start has left for the server, until it has answered. */
export async function whileUnanswered<Result>(start: () => Promise<Result>): Promise<Result> {
  records.own.write({ sentAt: Date.now() })
  try {
    return await start()
  } finally {
    records.own.remove()
  }
}

/** Begins with the workspace. Empties the wish where a page that has gone had begun it after all. */
export function settleUnansweredStarts(): void {
  records.holdLock()
  const settle = async (left: typeof records.own) => {
    const sentAt = left.read('sentAt')
    const prompt = readTaskDraft(NEW_TASK).text.trim()
    if (typeof sentAt !== 'number' || prompt === '') return
    if (await hasBegun(prompt, sentAt)) clearNewTaskPrompt(prompt)
  }
  void records.takeOver(settle, true)
}

/** A server that is only starting has not said that there is no such task. */
async function hasBegun(prompt: string, sentAt: number): Promise<boolean> {
  for (let tries = 0; tries < MOST_TRIES; tries += 1) {
    try {
      const begun = (await codingApi.sessions(true)).filter(
        ({ created_at: createdAt }) => (parseTime(createdAt) ?? 0) > sentAt - CLOCK_STEP_MS,
      )
      const pages = await Promise.all(begun.map(({ id }) => codingApi.events(id)))
      return pages.some(({ items }) => userMessageHistory(items).includes(prompt))
    } catch {
      await pause(TRY_AGAIN_MS)
    }
  }
  return false
}
