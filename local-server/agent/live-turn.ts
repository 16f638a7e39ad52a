import { randomUUID } from 'node:crypto'
import type { EventChannel } from '../../node/http/replies'
import type { Answer, Question, TurnEvent } from './agent'

/**
 * One turn while it runs: its events by number, so that a page can attach again after a reload, and
 * what the person can do to it.
 */
export interface LiveTurn {
  readonly conversationId: string
  readonly responseId: string
  readonly startedAt: number
  readonly signal: AbortSignal
  readonly events: readonly TurnEvent[]
  readonly emit: (event: TurnEvent) => void
  /** Sends all events from a number on, and then those to come. */
  readonly listen: (from: number, channel: EventChannel) => () => void
  readonly dropListeners: () => void
  readonly endListeners: () => void
  readonly stop: () => void
  readonly ask: (question: Question) => Promise<Answer>
  readonly answer: (questionId: string, answer: GivenAnswer) => AnswerResult
  readonly addons: Addons
}

export interface GivenAnswer {
  readonly values: readonly string[]
  readonly text: string
  readonly skipped: boolean
}
export type AnswerResult = 'ok' | 'not_found' | 'already_answered' | 'rejected'

interface OpenQuestion {
  readonly question: Question
  settle?: (answer: Answer) => void
}

const QUESTION_TIMEOUT_S = 300

export function startLiveTurn(conversationId: string): LiveTurn {
  const events: TurnEvent[] = []
  const channels = new Set<EventChannel>()
  const questions = new Map<string, OpenQuestion>()
  const stopping = new AbortController()

  const emit = (event: TurnEvent) => {
    const numbered = { ...event, seq: events.length + 1, at_ms: Date.now() }
    events.push(numbered)
    for (const channel of channels) channel.send(numbered)
  }

  return {
    conversationId,
    responseId: `resp_${randomUUID()}`,
    startedAt: Date.now(),
    signal: stopping.signal,
    events,
    emit,
    listen(from, channel) {
      for (const event of events.slice(Math.max(0, from - 1))) channel.send(event)
      channels.add(channel)
      return () => channels.delete(channel)
    },
    dropListeners() {
      for (const channel of channels) channel.drop()
      channels.clear()
    },
    endListeners() {
      for (const channel of channels) channel.end()
      channels.clear()
    },
    stop: () => stopping.abort(new Error('This turn was stopped.')),
    ask: (question) => askAndWait(question, questions, emit, stopping.signal),
    answer(questionId, given) {
      const open = questions.get(questionId)
      if (!open) return 'not_found'
      if (!open.settle) return 'already_answered'
      if (!fits(open.question, given)) return 'rejected'
      open.settle({
        status: given.skipped ? 'cancelled' : 'answered',
        values: given.values,
        text: given.text,
      })
      return 'ok'
    },
    addons: openAddons(emit),
  }
}

/** A question takes its own options, and free text only where it says so. */
function fits({ options, many, allowCustom }: Question, { values, text, skipped }: GivenAnswer) {
  if (skipped) return true
  if (values.length === 0) return text.trim() !== '' && allowCustom !== false
  if (values.length > 1 && !many) return false
  return values.every((value) => options.some((option) => option.value === value))
}

async function askAndWait(
  question: Question,
  questions: Map<string, OpenQuestion>,
  emit: (event: TurnEvent) => void,
  signal: AbortSignal,
): Promise<Answer> {
  signal.throwIfAborted()
  const questionId = question.id ?? `ask:${randomUUID()}`
  const open: OpenQuestion = { question }
  questions.set(questionId, open)
  const timeoutS = question.timeoutS ?? QUESTION_TIMEOUT_S
  emit({
    type: 'response.ask_user',
    question_id: questionId,
    prompt: question.prompt,
    options: question.options,
    select: question.many ? 'many' : 'one',
    allow_custom: question.allowCustom !== false,
    timeout_s: timeoutS,
  })
  let timer: NodeJS.Timeout | undefined
  let onStop = () => {}
  try {
    const answer = await new Promise<Answer>((resolve, reject) => {
      open.settle = resolve
      onStop = () => reject(signal.reason)
      signal.addEventListener('abort', onStop)
      question
        .elsewhere?.()
        .then((values) => resolve({ status: 'answered', values, text: '' }), reject)
      timer = setTimeout(
        () => resolve({ status: 'timeout', values: [], text: '' }),
        timeoutS * 1000,
      )
    })
    emit({ type: 'response.ask_user_answered', question_id: questionId, ...answer })
    return answer
  } finally {
    delete open.settle
    clearTimeout(timer)
    signal.removeEventListener('abort', onStop)
  }
}

export interface Addon {
  readonly id: string
  readonly localKey: string | null
  readonly text: string
  readonly decidedBy: 'user' | 'tavik'
}

export interface Addons {
  /** Null once the turn reads nothing more. */
  readonly add: (addon: Omit<Addon, 'id'>) => Addon | null
  readonly withdraw: (id: string) => 'withdrawn' | 'already_read' | 'not_found'
  /** What was not read yet, now told as read. */
  readonly take: () => readonly Addon[]
  /** What the turn ended without reading goes back to the person's queue. */
  readonly giveBack: () => void
  readonly read: () => readonly Addon[]
}

function openAddons(emit: (event: TurnEvent) => void): Addons {
  let waiting: readonly Addon[] = []
  let read: readonly Addon[] = []
  let isOver = false
  const tell = (addon: Addon, state: string) =>
    emit({
      type: 'response.addon',
      state,
      addon_id: addon.id,
      local_key: addon.localKey,
      text: addon.text,
      decided_by: addon.decidedBy,
    })

  return {
    add(fields) {
      if (isOver) return null
      const addon = { ...fields, id: `add_${randomUUID()}` }
      waiting = [...waiting, addon]
      tell(addon, 'added')
      return addon
    },
    withdraw(id) {
      const addon = waiting.find((item) => item.id === id)
      if (!addon) return read.some((item) => item.id === id) ? 'already_read' : 'not_found'
      waiting = waiting.filter((item) => item !== addon)
      tell(addon, 'withdrawn')
      return 'withdrawn'
    },
    take() {
      const taken = waiting
      waiting = []
      read = [...read, ...taken]
      for (const addon of taken) tell(addon, 'read')
      return taken
    },
    giveBack() {
      isOver = true
      for (const addon of waiting) tell(addon, 'returned')
      waiting = []
    },
    read: () => read,
  }
}
