import { randomUUID } from 'node:crypto'
import type { Artifacts } from '../store/artifacts'
import type { Conversation, Conversations } from '../store/conversations'
import type { Message } from '../store/message-log'
import type { Agent, Outcome, Task } from './agent'
import { failed, Stopped } from './agent'
import { openJournal } from './journal'
import { startLiveTurn } from './live-turn'
import type { LiveTurn } from './live-turn'
import { answerOf, createStage } from './stage'
import { compactEvents } from './stored-events'

/** Keeps the turns that run, one a conversation, and writes down what each came to. */
export interface Turns {
  running(): readonly LiveTurn[]
  /** The running turn, or one that ended a moment ago and can still be attached to. */
  get(conversationId: string): LiveTurn | undefined
  isRunning(conversationId: string): boolean
  start(conversation: Conversation, userMessage: Message, task: Task): LiveTurn
  /** Resolves when nothing runs in the conversation, and what ran is stored. */
  ended(conversationId: string): Promise<void>
  /** Resolves when the turn has ended and its messages are stored. */
  stop(conversationId: string): Promise<boolean>
  stopAll(): Promise<void>
}

/** A page that asked whether a turn runs may attach just after its end; it still gets it whole. */
const ATTACH_GRACE_MS = 2000

export function createTurns(options: {
  readonly agent: Agent
  readonly conversations: Conversations
  readonly artifacts: Artifacts
}): Turns {
  const { agent, conversations, artifacts } = options
  const turns = new Map<string, LiveTurn>()
  const endings = new Map<string, Promise<void>>()

  async function run(turn: LiveTurn, conversation: Conversation, userMessage: Message, task: Task) {
    const assistantId = randomUUID()
    const journal = openJournal(conversations.folderOf(conversation.id), assistantId, turn.events)
    turn.emit({
      type: 'response.created',
      response: { id: turn.responseId, status: 'in_progress' },
      conversation_id: conversation.id,
      user_message_id: userMessage.id,
      harness: conversation.harness,
    })
    const stage = createStage(turn, (file) => artifacts.create(conversation, file))
    const outcome = await agent(task, stage).catch((error: unknown): Outcome | null => {
      if (error instanceof Stopped || turn.signal.aborted) return null
      console.error('The agent failed:', error)
      return failed('internal_error', 'Something went wrong while the agent worked.')
    })
    turn.addons.giveBack()
    // The end is told after it is stored: a page reads the history as soon as it hears of it.
    const end = endOf(turn, assistantId, outcome, stage.written())
    await store(turn, assistantId, [...turn.events, { ...end, at_ms: Date.now() }], stage.written())
    turn.emit(end)
    await journal.remove()
  }

  async function store(
    turn: LiveTurn,
    assistantId: string,
    events: LiveTurn['events'],
    written: string,
  ) {
    const { conversationId, responseId, startedAt } = turn
    const log = conversations.messages(conversationId)
    for (const addon of turn.addons.read()) {
      await log.append({
        id: randomUUID(),
        role: 'user',
        content: addon.text,
        created_at: addon.addedAt,
        addon_of_turn: responseId,
        addon_id: addon.id,
        local_key: addon.localKey,
        decided_by: addon.decidedBy,
      })
    }
    const now = new Date()
    await log.append({
      id: assistantId,
      role: 'assistant',
      content: answerOf(events, written),
      created_at: now.toISOString(),
      startedAt,
      endedAt: now.getTime(),
      events: compactEvents(events),
    })
    await conversations.update(conversationId, { updatedAt: now.toISOString() })
  }

  return {
    running: () => [...turns.values()].filter((turn) => endings.has(turn.conversationId)),
    get: (id) => turns.get(id),
    isRunning: (id) => endings.has(id),
    start(conversation, userMessage, task) {
      const turn = startLiveTurn(conversation.id)
      turns.set(conversation.id, turn)
      const ending = run(turn, conversation, userMessage, task)
        .catch((error: unknown) => {
          console.error('A turn could not be stored:', error)
          turn.emit({
            type: 'response.failed',
            error: 'The answer could not be saved on this machine.',
            code: 'storage_error',
          })
        })
        .finally(() => {
          endings.delete(conversation.id)
          turn.endListeners()
          setTimeout(() => {
            if (turns.get(conversation.id) === turn) turns.delete(conversation.id)
          }, ATTACH_GRACE_MS).unref()
        })
      endings.set(conversation.id, ending)
      return turn
    },
    ended: async (id) => endings.get(id),
    async stop(id) {
      const ending = endings.get(id)
      if (!ending) return false
      turns.get(id)?.stop()
      await ending
      return true
    },
    async stopAll() {
      for (const id of endings.keys()) turns.get(id)?.stop()
      await Promise.all(endings.values())
    },
  }
}

function endOf(turn: LiveTurn, assistantId: string, outcome: Outcome | null, written: string) {
  const ids = {
    conversation_id: turn.conversationId,
    assistant_message_id: assistantId,
  }
  if (outcome === null) return { type: 'response.cancelled', ...ids }
  if (outcome.kind === 'failed') {
    const { error, code, more } = outcome
    return { type: 'response.failed', ...ids, error, code, ...more }
  }
  const reason = outcome.kind === 'incomplete' ? outcome.reason : null
  return {
    type: 'response.completed',
    ...ids,
    response: {
      id: turn.responseId,
      status: reason ? 'incomplete' : 'completed',
      ...(reason ? { incomplete_details: { reason } } : {}),
      output: [{ type: 'message', content: [{ type: 'output_text', text: written }] }],
    },
  }
}
