/** Tells a conversation what its turns did to the account's means. */
import { billingNotice, withUsageNotices } from '../../lib/usage/usage-events'
import type { UsageRecord } from '../../lib/usage/usage-record'
import { providerOf } from '../data/models'
import { settings } from '../data/settings'
import { changeTask, findTask, tasks } from '../store/tasks'
import { currentIdOf, inFlightIds, isFollowed, workOf } from '../store/work'

/** The task whose turn this window began to follow last. It is the one that spends. */
let spender: string | null = null

export function watchSpender(): () => void {
  return inFlightIds.subscribe(() => {
    const followed = [...inFlightIds.get()].filter((id) => isFollowed(workOf(id)))
    spender = followed.at(-1) ?? spender
  })
}

export function postUsageEvents(before: UsageRecord | null, now: UsageRecord): void {
  const task = findTask(spender && currentIdOf(spender))
  if (!task) return
  const { model } = task
  const known = settings.get()
  const coveredByTier = model ? known.modelCoveredByTier?.[model] : null
  const providerType = providerOf(known, model ?? '')
  const events = billingNotice(before, now, { model, providerType, coveredByTier })
  if (events.length === 0) return
  const createdAt = Date.now()
  whenAnchored(task.id, (anchorId) =>
    changeTask(currentIdOf(task.id), (latest) => ({
      ...latest,
      usageNotices: withUsageNotices(
        latest.usageNotices,
        events.map((event) => ({ ...event, anchorId, createdAt })),
      ),
    })),
  )
}

/** A notice stays with an exchange, which has an id once the server has stored it. */
function whenAnchored(taskId: string, act: (anchorId: string) => void): void {
  const anchorOf = () => {
    const prompt = findTask(currentIdOf(taskId))?.messages.findLast(({ role }) => role === 'user')
    return prompt?.id ?? null
  }
  const known = anchorOf()
  if (known) return act(known)
  const end = tasks.subscribe(() => {
    const anchorId = anchorOf()
    if (!anchorId) return
    end()
    act(anchorId)
  })
}
