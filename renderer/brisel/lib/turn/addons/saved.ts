/** Messages to a running turn as a saved history has them. */
import type { AddonStep, DisplayMessage, TurnStep } from '../types'
import { idText, isAddonStep, makeStep, readDecider } from './steps'

type SavedField = 'addon_of_turn' | 'addon_id' | 'local_key' | 'decided_by'

/** Servers keep what they know of such a message beside its text or on the message itself. */
const savedField = (message: DisplayMessage, name: SavedField): string | null =>
  idText(message.metadata?.[name]) ?? idText(message[name])

/** The response that a stored message joined while it ran. */
const addonTurnOf = (message: DisplayMessage): string | null =>
  message.role === 'user' ? savedField(message, 'addon_of_turn') : null

/** Shows the messages that joined a running turn as steps of it, where they were when it ran. */
export function mergeSavedAddons(messages: readonly DisplayMessage[]): readonly DisplayMessage[] {
  if (!messages.some((message) => addonTurnOf(message) !== null)) return messages

  const joined = new Map<number, AddonStep[]>()
  const attached = new Set<number>()
  for (const [index, message] of messages.entries()) {
    const turn = addonTurnOf(message)
    const home = turn === null ? -1 : homeOf(messages, index, turn)
    if (home === -1) continue
    attached.add(index)
    const steps = joined.get(home) ?? []
    joined.set(home, steps)
    if (message.content) steps.push(savedStep(message, `saved-${home}-${steps.length}`))
  }

  return messages.flatMap((message, index) => {
    if (attached.has(index)) return []
    const saved = joined.get(index)
    if (saved) return [{ ...message, steps: saved.reduce(insertSaved, message.steps ?? []) }]
    if (addonTurnOf(message) === null) return [message]
    const decidedBy = readDecider(savedField(message, 'decided_by'))
    return [{ ...message, _addon: { decidedBy } }]
  })
}

/** The answer that a message joined, else the next one before anybody wrote anew. */
function homeOf(messages: readonly DisplayMessage[], index: number, turn: string): number {
  const named = messages.findIndex(
    ({ role, _responseId }) => role === 'assistant' && _responseId === turn,
  )
  if (named !== -1) return named
  const next = messages.findIndex(
    (message, at) =>
      at > index &&
      (message.role === 'assistant' || (message.role === 'user' && addonTurnOf(message) === null)),
  )
  return messages[next]?.role === 'assistant' ? next : -1
}

function savedStep(message: DisplayMessage, fallbackKey: string): AddonStep {
  const created = new Date(message.created_at ?? message.createdAt ?? Number.NaN).getTime()
  return makeStep(
    message.id ?? fallbackKey,
    {
      addon_id: savedField(message, 'addon_id'),
      local_key: savedField(message, 'local_key'),
      text: message.content ?? '',
      state: 'saved',
      decided_by: readDecider(savedField(message, 'decided_by')),
    },
    Number.isNaN(created) ? null : created,
  )
}

/** The replayed events may already have told of the message. */
function insertSaved(steps: readonly TurnStep[], saved: AddonStep): readonly TurnStep[] {
  const { addon_id: addonId, local_key: localKey } = saved.data
  const isKnown = steps.some(
    (step) =>
      isAddonStep(step) &&
      (step.id === saved.id ||
        (addonId !== null && step.data.addon_id === addonId) ||
        (localKey !== null && step.data.local_key === localKey)),
  )
  if (isKnown) return steps
  const { startedAt } = saved
  const later =
    startedAt === null
      ? -1
      : steps.findIndex((step) => step.startedAt !== null && step.startedAt > startedAt)
  return later === -1 ? [...steps, saved] : steps.toSpliced(later, 0, saved)
}
