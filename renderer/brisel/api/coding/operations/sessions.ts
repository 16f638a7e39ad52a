import { recordsOf } from '../../../../../shared/json'
import { route, sending, withQuery } from '../../core'
import { readRecoveryOption, type RecoveryOption } from '../records/computers'
import { isCodingEvent, type CodingEvent } from '../records/events'
import { flag, itemsOf, listOf, maybe, number, recordOf, text, texts } from '../records/fields'
import {
  readPromptReference,
  readSession,
  type CodingSession,
  type PromptReference,
} from '../records/session'
import { codingRequest } from '../request'

const NO_REFERENCES: readonly PromptReference[] = []

const readOptions = recordOf({ options: listOf(readRecoveryOption) })
const readPlatform = recordOf({
  platform: text,
  windows_sandbox: maybe(text),
  setup_started: flag,
})
/** Where a task's agent is shut in on Windows. */
export type PlatformStatus = ReturnType<typeof readPlatform>

const readExtension = recordOf({
  id: text,
  label: text,
  description: maybe(text),
  detail: maybe(text),
  path: maybe(text),
  status: text,
  supersedes: listOf(recordOf({ id: text, detail: text, path: maybe(text) })),
})
const readExtensions = recordOf({
  skills: listOf(readExtension),
  mcp_servers: listOf(readExtension),
  plugins: listOf(readExtension),
  apps: listOf(readExtension),
  hooks: listOf(readExtension),
  errors: texts,
  config_path: maybe(text),
})
/** What a task's engine has beside its own tools. */
export type TaskExtensions = ReturnType<typeof readExtensions>

const readPage = recordOf({ next_seq: number, items: recordsOf })

interface EventPage {
  readonly items: readonly CodingEvent[]
  /** From where to ask next. */
  readonly next_seq: number
}

const change = async (path: string, body?: object): Promise<CodingSession> =>
  readSession(
    await codingRequest(path, body === undefined ? { method: 'POST' } : sending('POST', body)),
  )

/** Coding tasks: what they are, what happens in them, and what the person tells them. */
export const sessionOperations = {
  sessions: async (includeArchived = false): Promise<readonly CodingSession[]> =>
    itemsOf(readSession)(await codingRequest(withQuery('/sessions', { includeArchived }))),
  session: async (id: string): Promise<CodingSession> =>
    readSession(await codingRequest(route`/sessions/${id}`)),
  create: (task: object): Promise<CodingSession> => change('/sessions', task),
  updateSession: async (id: string, changes: object): Promise<CodingSession> =>
    readSession(await codingRequest(route`/sessions/${id}`, sending('PATCH', changes))),
  deleteSession: (id: string): Promise<unknown> =>
    codingRequest(route`/sessions/${id}`, { method: 'DELETE' }),
  renameSession: (id: string, title: string): Promise<CodingSession> =>
    change(route`/sessions/${id}/rename`, { title }),
  setPinned: (id: string, pinned: boolean): Promise<CodingSession> =>
    change(route`/sessions/${id}/${pinned ? 'pin' : 'unpin'}`),
  setArchived: (id: string, archived: boolean): Promise<CodingSession> =>
    change(route`/sessions/${id}/${archived ? 'archive' : 'unarchive'}`),
  forkSession: (id: string): Promise<CodingSession> => change(route`/sessions/${id}/fork`),

  /** @param after the number of the last event that the caller has */
  events: async (id: string, after = 0): Promise<EventPage> => {
    const page = readPage(await codingRequest(withQuery(route`/sessions/${id}/events`, { after })))
    const items: readonly unknown[] = page.items
    return { next_seq: page.next_seq, items: items.filter(isCodingEvent) }
  },
  /** Files of the task that fit what is typed after an at sign. */
  workspaceFiles: async (id: string, query = ''): Promise<readonly PromptReference[]> => {
    const path = withQuery(route`/sessions/${id}/workspace/files`, { query })
    return itemsOf(readPromptReference)(await codingRequest(path))
  },
  extensions: async (id: string): Promise<TaskExtensions> =>
    readExtensions(await codingRequest(route`/sessions/${id}/extensions`)),
  platformStatus: async (id: string): Promise<PlatformStatus> =>
    readPlatform(await codingRequest(route`/sessions/${id}/platform`)),
  setupWindowsSandbox: async (id: string): Promise<PlatformStatus> =>
    readPlatform(
      await codingRequest(route`/sessions/${id}/windows-sandbox/setup`, { method: 'POST' }),
    ),

  turn: (id: string, prompt: string, attachments = NO_REFERENCES): Promise<CodingSession> =>
    change(route`/sessions/${id}/turns`, { prompt, attachments }),
  /** @param expectedEventCount refuses the turn where more has happened than the person saw */
  modeTurn: (
    id: string,
    prompt: string,
    taskMode: string,
    expectedEventCount: number,
    attachments = NO_REFERENCES,
  ): Promise<CodingSession> => {
    const turn = { prompt, task_mode: taskMode, expected_event_count: expectedEventCount }
    return change(route`/sessions/${id}/mode-turns`, { ...turn, attachments })
  },
  steer: (id: string, prompt: string, attachments = NO_REFERENCES): Promise<CodingSession> =>
    change(route`/sessions/${id}/steer`, { prompt, attachments }),
  queue: (id: string, prompt: string, attachments = NO_REFERENCES): Promise<CodingSession> =>
    change(route`/sessions/${id}/queue`, { prompt, attachments }),
  removeQueued: async (id: string, instructionId: string): Promise<CodingSession> => {
    const path = route`/sessions/${id}/queue/${instructionId}`
    return readSession(await codingRequest(path, { method: 'DELETE' }))
  },
  steerQueued: (id: string, instructionId: string): Promise<CodingSession> =>
    change(route`/sessions/${id}/queue/${instructionId}/steer`),
  /** Refused with status 409 where nothing waits any more. */
  runQueued: (id: string, instructionId: string | null = null): Promise<CodingSession> =>
    change(route`/sessions/${id}/queue/run`, { instruction_id: instructionId }),
  cancel: (id: string): Promise<CodingSession> => change(route`/sessions/${id}/cancel`),
  answerQuestion: (
    id: string,
    questionId: string,
    answers: Readonly<Record<string, readonly string[]>>,
  ): Promise<CodingSession> => change(route`/sessions/${id}/questions/${questionId}`, { answers }),
  approve: (
    id: string,
    approvalId: string,
    decision: 'deny' | 'approve_once' | 'approve_session',
  ): Promise<CodingSession> => change(route`/sessions/${id}/approvals/${approvalId}`, { decision }),
  recoveryOptions: async (id: string): Promise<readonly RecoveryOption[]> =>
    readOptions(await codingRequest(route`/sessions/${id}/recovery-options`)).options,
  recover: (
    id: string,
    computerId: string | null = null,
    allowRecreate = false,
  ): Promise<CodingSession> => {
    const place = { computer_id: computerId, allow_recreate: allowRecreate }
    return change(route`/sessions/${id}/recover`, place)
  },
}
