/** Changes that a person asks for where they have an artifact open: one at a time, in their order. */
import { type JsonRecord, textOf } from '../../../../shared/json'
import { makeMessageKey } from '../../../lib/drafts/message-key'
import { sharedTranslator } from '../../../lib/i18n'
import { readable } from '../../../lib/message-of'
import { changerOf, createStore, type Store } from '../../../lib/store'
import {
  currentRevisionOf,
  refusalDetail,
  startQuickEdit,
  undoQuickEdit,
} from '../../api/artifact-workspace'
import { isAbort, refusalStatus } from '../../api/core'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { incompleteText } from '../../lib/turn/incomplete-text'
import { offerEarlierEntries } from './earlier-entries'
import { followQuickEdit, quickEditBody } from './quick-exchange'
import {
  NEW_REPLY,
  quickEditErrorText,
  undoErrorText,
  type QuickEditPlace,
  type QuickExchange,
  type QuickReply,
  type QuickRequest,
} from './quick-requests'

export interface QuickEditsState {
  readonly exchanges: readonly QuickExchange[]
  readonly queue: readonly QuickRequest[]
  readonly isRunning: boolean
}

export interface QuickEdits {
  readonly state: Store<QuickEditsState>
  /** Answers whether there was something to ask for. */
  readonly send: (text: string, more?: Partial<Omit<QuickRequest, 'id' | 'text'>>) => boolean
  readonly removeQueued: (id: string) => void
  readonly askAgent: (exchange: QuickExchange) => void
  readonly undo: (exchange: QuickExchange) => Promise<void>
  readonly close: () => void
}

let lastId = 0

/** The one change that can be taken back here. */
export const undoableOf = ({ exchanges }: QuickEditsState): QuickExchange | undefined => {
  const last = exchanges.findLast(({ reply }) => reply.state === 'applied' && reply.undo !== 'done')
  return last?.reply.undo === 'none' ? undefined : last
}

/** What was asked for in the line and is not done yet. A comment that asked for something stays open itself. */
export const unfinishedTexts = ({ exchanges, queue }: QuickEditsState): string =>
  [...exchanges.filter(({ reply }) => reply.state === 'running'), ...queue]
    .flatMap(({ text, threadId }) => (threadId ? [] : text))
    .join('\n')

/** Why a change ended after a part of the work. Empty where all of it was done. */
function brokenOff({ incomplete, error }: JsonRecord): string {
  const reason = textOf(incomplete)
  return reason ? sharedTranslator('chat')(incompleteText(reason)) : readable(textOf(error))
}

export function createQuickEdits(artifact: ArtifactRecord, place: QuickEditPlace): QuickEdits {
  const t = sharedTranslator('artifacts')
  const state = createStore<QuickEditsState>({ exchanges: [], queue: [], isRunning: false })
  let running: AbortController | null = null
  const set = changerOf(state)
  const update = (id: string, change: Partial<QuickReply>) =>
    set({
      exchanges: state
        .get()
        .exchanges.map((one) =>
          one.id === id ? { ...one, reply: { ...one.reply, ...change } } : one,
        ),
    })

  async function handOver({ id, text, images }: QuickRequest, summary = ''): Promise<void> {
    const chatKey = makeMessageKey()
    update(id, { state: 'handing-off', summary, chatKey })
    const prompt = place.promptOf(text)
    const isSent = await place.continueInChat(prompt, images, chatKey).catch(() => false)
    update(
      id,
      isSent ? { state: 'chat' } : { state: 'error', error: t('quickEdit.errors.chatFailed') },
    )
  }

  async function finish(request: QuickRequest, event: JsonRecord): Promise<void> {
    const { id } = request
    const summary = textOf(event['summary'])
    switch (event['status']) {
      case 'applied': {
        const editId = textOf(event['editId'])
        const undo = event['undoable'] === true && editId ? 'offered' : 'none'
        const revisionId = textOf(event['revisionId'])
        const previousRevisionId = textOf(event['previousRevisionId'])
        const versions = { editId, revisionId, previousRevisionId }
        update(id, { state: 'applied', summary, ...versions, undo, error: brokenOff(event) })
        return place.onChanged()
      }
      case 'noop':
      case 'failed':
        return update(id, { state: event['status'], summary })
      case 'reply':
        if (summary.trim() === '') return handOver(request)
        return update(id, { state: 'replied', summary })
      case 'agent':
      case 'escalate':
        return handOver(request, summary)
      default:
        return update(id, { state: 'error', error: summary || t('quickEdit.errors.failed') })
    }
  }

  async function ask(request: QuickRequest, forceRoute: 'agent' | null, signal: AbortSignal) {
    const before = state.get().exchanges
    set({ exchanges: [...before, { ...request, reply: NEW_REPLY }] })
    if (!place.isDirect() && !forceRoute) return handOver(request)
    const body = await quickEditBody(request, before, place, forceRoute)
    const post = (expectedRevisionId: string) =>
      startQuickEdit(artifact, { ...body, expectedRevisionId: expectedRevisionId || null }, signal)
    // What somebody changed meanwhile is no reason to ask the person to ask again.
    const response = await post(place.headRevisionId()).catch((error: unknown) => {
      const current = currentRevisionOf(error)
      if (!current || signal.aborted) throw error
      place.onChanged()
      return post(current.id)
    })
    const { id } = request
    const end = await followQuickEdit(response, signal, (change) => update(id, change))
    if (end) await finish(request, end)
  }

  async function run(request: QuickRequest, forceRoute: 'agent' | null = null): Promise<void> {
    const mine = new AbortController()
    running = mine
    set({ isRunning: true })
    try {
      await ask(request, forceRoute, mine.signal)
    } catch (error) {
      if (!mine.signal.aborted && !isAbort(error)) {
        update(request.id, { state: 'error', error: quickEditErrorText(error) })
      }
    }
    if (running !== mine) return
    running = null
    const [next, ...queue] = state.get().queue
    set({ isRunning: next !== undefined, queue })
    if (next) void run(next)
  }

  return {
    state,
    send(given, { images = [], threadId = null } = {}) {
      const text = given.trim()
      if (text === '') return false
      lastId += 1
      const request = { id: `qe-${lastId}`, text, images, threadId }
      if (running) set({ queue: [...state.get().queue, request] })
      else void run(request)
      return true
    },
    removeQueued: (id) => set({ queue: state.get().queue.filter((one) => one.id !== id) }),
    askAgent({ id, text, images, threadId }) {
      if (running) return
      update(id, { isPassedOn: true })
      lastId += 1
      void run({ id: `qe-${lastId}`, text, images, threadId }, 'agent')
    },
    async undo({ id, reply }) {
      if (running || reply.undo !== 'offered') return
      update(id, { undo: 'running', undoError: '' })
      try {
        await undoQuickEdit(artifact, reply.editId, reply.revisionId || null)
        update(id, { undo: 'done' })
        place.onChanged()
        if (reply.previousRevisionId) void offerEarlierEntries(artifact, reply.previousRevisionId)
      } catch (error) {
        const isGone =
          refusalStatus(error) === 404 || refusalDetail(error)['reason'] === 'already_undone'
        update(id, { undo: isGone ? 'none' : 'offered', undoError: undoErrorText(error) })
        if (currentRevisionOf(error)) place.onChanged()
      }
    },
    close() {
      running?.abort()
      running = null
      set({ queue: [] })
    },
  }
}
