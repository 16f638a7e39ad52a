/**
 * Messages that the person writes while the agent works. Each is offered to the running turn. What the
 * turn does not take, or does not read, waits in the queue: nothing is lost on the way.
 */
import { diagnostic } from '../../../../shared/diagnostics'
import type { JsonRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { sendAddon, withdrawAddon, type StreamController } from '../../api/turns'
import { trackAddonAdded, trackAddonOverridden, trackAddonQueued } from '../../lib/analytics'
import { forgetOwnAddonKeys, isOwnAddonKey, registerOwnAddonKey } from '../../lib/turn/addons/keys'
import { holdsDocumentRequest, mapAddonResult } from '../../lib/turn/addons/offer'
import { collectReturnedAddons, isAddonStep } from '../../lib/turn/addons/steps'
import { keysIn } from '../../lib/turn/arrival'
import type { AddonDecider, ConnectionRef, QueuedMessage, TurnStep } from '../../lib/turn/types'
import { refreshSettledConversation } from '../data/history'
import { notify } from '../store/toasts'
import {
  enqueueMessage,
  outgoingOf,
  queueOf,
  removeFromQueue,
  unconfirmed,
  updateQueueItem,
} from '../store/queue'
import { agentLabel } from '../store/server'
import { taskFree } from '../store/task-free'
import { findTask } from '../store/tasks'
import { currentIdOf, liveSteps, workOf } from '../store/work'

const SCOPE = 'renderer.brisel.hooks.useAddons'

/** Add-ons whose way back to the queue is settled, and those that the person took back, by task. */
class KeyStore {
  readonly #keys = new Map<string, Set<string>>()

  add(taskId: string, keys: readonly string[]): void {
    this.#keys.set(taskId, new Set([...(this.#keys.get(taskId) ?? []), ...keys]))
  }
  readonly has = (key: string): boolean => [...this.#keys.values()].some((keys) => keys.has(key))
  forget(taskId: string): void {
    this.#keys.delete(taskId)
  }
}
const handled = new KeyStore()
const withdrawRequested = new KeyStore()

export function forgetConversation(taskId: string): void {
  handled.forget(taskId)
  withdrawRequested.forget(taskId)
  forgetOwnAddonKeys(taskId)
}

const backToQueue = (queuedReason: string): Partial<QueuedMessage> => ({
  addonPending: false,
  addonOffer: false,
  away: undefined,
  paused: false,
  unconfirmed: false,
  queuedReason,
})
/** A running turn has it, and may still give it back. */
const taken = (): Partial<QueuedMessage> => ({
  addonPending: false,
  addonOffer: false,
  away: 'taken',
  sentAt: Date.now(),
})

const mutedIn = (taskId: string): readonly ConnectionRef[] =>
  findTask(currentIdOf(taskId))?.disabledConnections ?? []

/** The stream of the running turn, where it can show a message of this window at once. */
export const liveAddonCtrl = (taskId: string): StreamController | null =>
  workOf(taskId).turn?.controller ?? null

function inject(taskId: string, event: JsonRecord): boolean {
  const controller = liveAddonCtrl(taskId)
  if (!controller || controller.signal.aborted) return false
  controller.injectEvent({ type: 'response.addon', ...event })
  return true
}

interface Accepted {
  readonly taskId: string
  readonly itemId: string
  readonly text: string
  readonly addonId: string
  readonly decidedBy: AddonDecider
}

/**
 * The server has taken a message. Where the turn ended before it could be shown, it is taken back.
 * @returns whether it shows in the turn
 */
async function accept(added: Accepted): Promise<boolean> {
  const { taskId, itemId, text, addonId, decidedBy } = added
  const keys = [itemId, addonId]
  const isHandled = () => keys.some(handled.has)
  registerOwnAddonKey(addonId, taskId)
  const event = { local_key: itemId, addon_id: addonId, text, decided_by: decidedBy }
  if (inject(taskId, { state: 'added', ...event })) {
    if (!isHandled()) updateQueueItem(taskId, itemId, taken())
    return true
  }
  if (isHandled()) return false
  const { status } = await withdrawAddon(currentIdOf(taskId), addonId)
  if (isHandled()) return false
  handled.add(taskId, keys)
  if (status === 'already_read') {
    removeFromQueue(taskId, itemId)
    // The turn that took it has ended: only the history shows it there.
    await refreshSettledConversation(currentIdOf(taskId))
  } else {
    updateQueueItem(
      taskId,
      itemId,
      status === 'withdrawn' ? backToQueue('returned') : unconfirmed(),
    )
  }
  return false
}

/** Offers a message to the running turn. Until that is settled it shows as waiting. */
export async function offerAddon(
  taskId: string,
  message: Pick<QueuedMessage, 'id' | 'text' | 'disabledConnections'>,
): Promise<void> {
  const { id: localKey, text } = message
  registerOwnAddonKey(localKey, taskId)
  const responseId = liveAddonCtrl(taskId)?.responseId
  const offer = { addonPending: true, addonOffer: true }
  enqueueMessage(taskId, { ...message, attachments: [], ...offer })
  inject(taskId, { state: 'sending', local_key: localKey, text })
  let isAccepted = false
  try {
    const result = mapAddonResult(
      await sendAddon(currentIdOf(taskId), text, { responseId, localKey }),
    )
    if (result.action === 'added') {
      isAccepted = true
      trackAddonAdded(result.decidedBy, 'send')
      await accept({ taskId, itemId: localKey, text, ...result })
    } else {
      trackAddonQueued(result.reason)
      inject(taskId, { state: 'discarded', local_key: localKey })
      if (!handled.has(localKey)) {
        updateQueueItem(
          taskId,
          localKey,
          result.unclear ? unconfirmed() : backToQueue(result.reason),
        )
      }
    }
  } catch (error) {
    diagnostic(SCOPE, 'ERROR', 'addon_offer_failed', error)
    updateQueueItem(taskId, localKey, isAccepted ? unconfirmed() : backToQueue('unknown'))
  }
  taskFree(taskId)
}

/** The turn has not read it. What is sent later is another message. */
function backFromTurn(
  taskId: string,
  keys: readonly string[],
  text: string,
  queuedReason: string,
): void {
  handled.add(taskId, keys)
  for (const key of keys) removeFromQueue(taskId, key)
  const disabledConnections = mutedIn(taskId)
  enqueueMessage(taskId, { text, attachments: [], disabledConnections, queuedReason })
}

/** The person moves an added message back to the queue. */
export async function handleMoveAddonToQueue(
  taskId: string,
  addonId: string,
  text: string,
): Promise<void> {
  if (!taskId || !isOwnAddonKey(addonId)) return
  const addon = liveSteps(workOf(taskId)).find(
    (step) => isAddonStep(step) && step.data.addon_id === addonId,
  )
  const decidedBy = addon?.badge === 'Addon' ? addon.data.decided_by : null
  withdrawRequested.add(taskId, [addonId])
  inject(taskId, { state: 'withdrawing', addon_id: addonId })
  const { status } = await withdrawAddon(currentIdOf(taskId), addonId)
  trackAddonOverridden('to_queue', status, decidedBy)
  if (status === 'withdrawn') {
    inject(taskId, { state: 'withdrawn', addon_id: addonId })
    if (handled.has(addonId)) return
    const localKey = addon?.badge === 'Addon' ? addon.data.local_key : null
    backFromTurn(taskId, [addonId, ...(localKey ? [localKey] : [])], text, 'moved')
    taskFree(taskId)
  } else if (status === 'already_read') {
    inject(taskId, { state: 'read', addon_id: addonId })
  } else {
    inject(taskId, { state: 'added', addon_id: addonId, revert: true })
    notify({ type: 'warning', title: sharedTranslator('app')('addon.moveFailed') })
  }
}

/** The person wants a queued message to join the running turn. */
export async function handleAddQueuedToTask(taskId: string, itemId: string): Promise<void> {
  const controller = liveAddonCtrl(taskId)
  const item = queueOf(taskId).find(({ id }) => id === itemId)
  if (!controller || !item || item.addonPending || item.paused) return
  if (item.attachments.length > 0 || holdsDocumentRequest(item)) return
  const { text } = item
  registerOwnAddonKey(itemId, taskId)
  updateQueueItem(taskId, itemId, { addonPending: true })
  let isAccepted = false
  try {
    const options = { force: true, responseId: controller.responseId, localKey: itemId }
    const result = mapAddonResult(await sendAddon(currentIdOf(taskId), text, options))
    trackAddonOverridden('to_task', result.action === 'added' ? 'added' : result.reason)
    if (result.action === 'added') {
      isAccepted = true
      const isShown = await accept({ taskId, itemId, text, ...result })
      if (isShown) trackAddonAdded(result.decidedBy, 'queue')
    } else if (result.unclear) updateQueueItem(taskId, itemId, unconfirmed())
    else {
      updateQueueItem(taskId, itemId, { addonPending: false })
      const title = sharedTranslator('app')('addon.stayQueued', { agent: agentLabel.get() })
      notify({ type: 'info', title })
    }
  } catch (error) {
    diagnostic(SCOPE, 'ERROR', 'addon_add_queued_failed', error)
    updateQueueItem(taskId, itemId, isAccepted ? unconfirmed() : { addonPending: false })
  }
  taskFree(taskId)
}

/** The person sends a message again that may have been lost. */
export function handleResendQueued(taskId: string, itemId: string): void {
  updateQueueItem(taskId, itemId, { paused: false, unconfirmed: false })
  taskFree(taskId)
}

/** A turn is over. What it has not read waits again: should the server have had it after all, it knows it. */
export function endTaken(taskId: string, steps: readonly TurnStep[] = []): void {
  const read = keysIn([{ role: 'assistant', steps }])
  for (const { id, away } of outgoingOf(taskId)) {
    if (away === 'answer' || (away === 'taken' && read.has(id))) removeFromQueue(taskId, id)
    else if (away === 'taken') updateQueueItem(taskId, id, backToQueue('returned'))
  }
}

/** Puts back what the turn did not read, and clears what it did. */
export function onStreamSteps(taskId: string, steps: readonly TurnStep[]): void {
  const addons = steps.filter(isAddonStep)
  if (addons.length === 0) return
  const returned = collectReturnedAddons(addons, handled, isOwnAddonKey, withdrawRequested)
  for (const { keys, text, reason } of returned) {
    if (reason === 'returned') trackAddonQueued(reason)
    backFromTurn(taskId, keys, text, reason)
  }
  for (const { id, unconfirmed, addonPending } of queueOf(taskId)) {
    const state = addons.find(({ data }) => data.local_key === id)?.data.state
    const wasTaken = state === 'read' || (state === 'added' && unconfirmed && !addonPending)
    if (wasTaken) updateQueueItem(taskId, id, taken())
  }
}
