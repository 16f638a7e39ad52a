/**
 * Messages that the person writes while the agent works. Each is offered to the running turn. What the
 * turn does not take, or does not read, waits in the queue: nothing is lost on the way.
 */
import type { JsonRecord } from '../../../../shared/json'
import { makeMessageKey } from '../../../lib/drafts/message-key'
import { sharedTranslator } from '../../../lib/i18n'
import { sendAddon, withdrawAddon, type StreamController } from '../../api/turns'
import { trackAddonAdded, trackAddonOverridden, trackAddonQueued } from '../../lib/analytics'
import { holdsDocumentRequest, mapAddonResult, type AddonResult } from '../../lib/turn/addons/offer'
import { isAddonStep } from '../../lib/turn/addons/steps'
import { keysIn } from '../../lib/turn/arrival'
import type { AddonState, QueuedMessage, TurnStep } from '../../lib/turn/types'
import { notify } from '../store/toasts'
import {
  enqueueMessage,
  isInDoubt,
  leaving,
  outgoingOf,
  queueOf,
  removeFromQueue,
  updateQueueItem,
  type OutgoingMessage,
} from '../store/queue'
import { agentLabel } from '../store/server'
import { taskFree } from '../store/task-free'
import { currentIdOf, liveSteps, workOf } from '../store/work'

/** The stream of the running turn, where it can show a message of this window at once. */
export const liveAddonCtrl = (taskId: string): StreamController | null =>
  workOf(taskId).turn?.controller ?? null

function inject(taskId: string, event: JsonRecord): boolean {
  const controller = liveAddonCtrl(taskId)
  if (!controller || controller.signal.aborted) return false
  controller.injectEvent({ type: 'response.addon', ...event })
  return true
}

const notTaken = (queuedReason: string | null | undefined) =>
  ({ state: 'waiting', queuedReason, sentAt: undefined }) as const
/** Its turn is over, and nobody has told what became of it. */
const LEFT_OVER = { state: 'waiting', queuedReason: 'returned' } as const

/** Hands a message to the running turn. What that does not take waits on. */
async function offer(
  taskId: string,
  { id, text, queuedReason }: QueuedMessage,
  force: boolean,
): Promise<AddonResult> {
  const responseId = liveAddonCtrl(taskId)?.responseId
  const options = { force, responseId, localKey: id }
  const result = mapAddonResult(await sendAddon(currentIdOf(taskId), text, options))
  if (result.action === 'added') {
    const { addonId, decidedBy } = result
    const event = { local_key: id, addon_id: addonId, text, decided_by: decidedBy }
    const isShown = inject(taskId, { state: 'added', ...event })
    updateQueueItem(id, isShown ? { state: 'taken' } : LEFT_OVER)
    trackAddonAdded(decidedBy, force ? 'queue' : 'send')
  } else if (result.unclear) updateQueueItem(id, { state: 'unconfirmed' })
  else updateQueueItem(id, notTaken(force ? queuedReason : result.reason))
  taskFree(taskId)
  return result
}

/** Offers a message to the running turn. Until that is settled it shows as waiting. */
export async function offerAddon(taskId: string, message: QueuedMessage): Promise<void> {
  const { id, text } = message
  enqueueMessage(taskId, { ...message, ...leaving('addonOffer') })
  inject(taskId, { state: 'sending', local_key: id, text })
  const result = await offer(taskId, message, false)
  if (result.action === 'added') return
  trackAddonQueued(result.reason)
  inject(taskId, { state: 'discarded', local_key: id })
}

/** Where the server may have a message, only sending it as one of its own can tell. */
export const canJoinTurn = (message: QueuedMessage): boolean =>
  message.state === 'waiting' &&
  !isInDoubt(message) &&
  message.attachments.length === 0 &&
  !holdsDocumentRequest(message)

/** The person wants a queued message to join the running turn. */
export async function handleAddQueuedToTask(taskId: string, itemId: string): Promise<void> {
  const item = queueOf(taskId).find(({ id }) => id === itemId)
  if (!liveAddonCtrl(taskId) || !item || !canJoinTurn(item)) return
  updateQueueItem(itemId, leaving('addonPending'))
  const result = await offer(taskId, item, true)
  trackAddonOverridden('to_task', result.action === 'added' ? 'added' : result.reason)
  if (result.action === 'added' || result.unclear) return
  const title = sharedTranslator('app')('addon.stayQueued', { agent: agentLabel.get() })
  notify({ type: 'info', title })
}

/** The person moves an added message back to the queue. */
export async function handleMoveAddonToQueue(taskId: string, addonId: string): Promise<void> {
  const addons = liveSteps(workOf(taskId)).filter(isAddonStep)
  const decidedBy = addons.find(({ data }) => data.addon_id === addonId)?.data.decided_by ?? null
  inject(taskId, { state: 'withdrawing', addon_id: addonId })
  const { status } = await withdrawAddon(currentIdOf(taskId), addonId)
  trackAddonOverridden('to_queue', status, decidedBy)
  if (status === 'withdrawn' || status === 'already_read') {
    inject(taskId, { state: status === 'withdrawn' ? status : 'read', addon_id: addonId })
  } else {
    inject(taskId, { state: 'added', addon_id: addonId, revert: true })
    notify({ type: 'warning', title: sharedTranslator('app')('addon.moveFailed') })
  }
}

/** The person sends a message again that may have been lost. */
export function handleResendQueued(taskId: string, itemId: string): void {
  updateQueueItem(itemId, { state: 'waiting' })
  taskFree(taskId)
}

/** Notes what the turn has of the messages that it was offered, and puts back what it did not read. */
export function onStreamSteps(taskId: string, steps: readonly TurnStep[]): void {
  for (const { data } of steps.filter(isAddonStep)) {
    const message = outgoingOf(taskId).find(({ id }) => id === data.local_key)
    if (message) noteStep(message, data.state)
  }
}

function noteStep({ id, taskId, state }: OutgoingMessage, told: AddonState): void {
  const isTaken = told === 'added' || told === 'read'
  if (isTaken && (state === 'waiting' || state === 'unconfirmed')) {
    updateQueueItem(id, leaving('taken'))
  }
  if (state !== 'taken' || (told !== 'returned' && told !== 'withdrawn')) return
  if (told === 'returned') {
    trackAddonQueued('returned')
    updateQueueItem(id, notTaken('returned'))
  } else {
    // The turn goes on. It knows the old name, and may be offered the message once more.
    updateQueueItem(id, { ...notTaken('moved'), id: makeMessageKey() })
  }
  taskFree(taskId)
}

/** A turn is over. What it has not read waits again: should the server have had it after all, it knows it. */
export function endTaken(taskId: string, steps: readonly TurnStep[] = []): void {
  const read = keysIn([{ role: 'assistant', steps }])
  for (const { id, state } of outgoingOf(taskId)) {
    if (state === 'answer' || (state === 'taken' && read.has(id))) removeFromQueue(id)
    else if (state === 'taken') updateQueueItem(id, LEFT_OVER)
  }
}
