/*
 * Covers the life of a coding task: creating it, sending it prompts, following its events,
 * answering its questions and recovering it. Most calls that act on a task answer with the whole
 * session through `readSession`, so a caller can put the result in place of its copy. Events
 * travel apart from that, in pages that the caller asks for with the number of the last event it
 * has. That number and the expected event count are held by the caller, since nothing is stored
 * here.
 */
import { asList } from '../../../../../shared/json'
import { readRecoveryOptions } from '../records/computers'
import { isCodingEvent, type CodingEvent } from '../records/events'
import {
  all,
  flag,
  itemsOf,
  listOf,
  maybe,
  number,
  raw,
  recordOf,
  text,
  texts,
} from '../../readers'
import { readPromptReference, readSession, type PromptReference } from '../records/session'
import { ask } from '../request'

/**
 * Default for `attachments` in the prompt operations. Being typed, it also gives those parameters
 * their type, which a bare empty array would not. All calls share this one array, so it is
 * read-only.
 */
const NO_REFERENCES: readonly PromptReference[] = []

/** Where a task's agent is shut in on Windows. */
const readPlatform = recordOf({
  platform: text,
  windows_sandbox: maybe(text),
  setup_started: flag,
})

/**
 * `supersedes` holds smaller records with an id, a detail and perhaps a path, not further
 * extensions, so the reader does not refer to itself.
 */
const readExtension = recordOf({
  ...all(text, 'id', 'label', 'status'),
  ...all(maybe(text), 'description', 'detail', 'path'),
  supersedes: listOf(recordOf({ id: text, detail: text, path: maybe(text) })),
})
/**
 * The five kinds share one reader and stay in separate lists. `errors` stands beside them, so an
 * answer can carry extensions and errors at once.
 */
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

/**
 * Entries that fail the check are dropped without an error, and the others keep their order. Of
 * events 4, 5 and 6, where 5 has an unknown type, 4 and 6 remain. Those that pass are handed on as
 * they came, without being rebuilt field by field.
 */
const readEvents = (value: unknown): readonly CodingEvent[] => asList(value).filter(isCodingEvent)
/**
 * `next_seq` is read from the answer and not worked out from `items`. After a page whose events
 * were all dropped, the caller can still move on.
 */
const readPage = recordOf({ items: readEvents, next_seq: number })

/** Coding tasks: what they are, what happens in them, and what the person tells them. */
export const sessionOperations = {
  // `includeArchived` is handed over also when it is false.
  sessions: (includeArchived = false) =>
    ask(itemsOf(readSession), 'GET /sessions', {}, { includeArchived }),
  session: (id: string) => ask(readSession, 'GET /sessions/{id}', { id }),
  create: (task: object) => ask(readSession, 'POST /sessions', {}, task),
  updateSession: (id: string, changes: object) =>
    ask(readSession, 'PATCH /sessions/{id}', { id }, changes),
  deleteSession: (id: string) => ask(raw, 'DELETE /sessions/{id}', { id }),
  renameSession: (id: string, title: string) =>
    ask(readSession, 'POST /sessions/{id}/rename', { id }, { title }),
  // Only the last part of the route is filled in here: true gives `POST /sessions/{id}/pin`.
  // `{id}` has no dollar sign, so it stays a placeholder for `ask` to fill.
  setPinned: (id: string, pinned: boolean) =>
    ask(readSession, `POST /sessions/{id}/${pinned ? 'pin' : 'unpin'}`, { id }),
  setArchived: (id: string, archived: boolean) =>
    ask(readSession, `POST /sessions/{id}/${archived ? 'archive' : 'unarchive'}`, { id }),
  forkSession: (id: string) => ask(readSession, 'POST /sessions/{id}/fork', { id }),

  /** @param after the number of the last event that the caller has */
  events: (id: string, after = 0) => ask(readPage, 'GET /sessions/{id}/events', { id }, { after }),
  /** Files of the task that fit what is typed after an at sign. */
  workspaceFiles: (id: string, query = '') =>
    ask(itemsOf(readPromptReference), 'GET /sessions/{id}/workspace/files', { id }, { query }),
  extensions: (id: string) => ask(readExtensions, 'GET /sessions/{id}/extensions', { id }),
  platformStatus: (id: string) => ask(readPlatform, 'GET /sessions/{id}/platform', { id }),
  // Has the same reader as `platformStatus`, so its answer can replace the status that the caller
  // holds.
  setupWindowsSandbox: (id: string) =>
    ask(readPlatform, 'POST /sessions/{id}/windows-sandbox/setup', { id }),

  // `turn`, `steer` and `queue` send the same body and differ in the route alone.
  turn: (id: string, prompt: string, attachments = NO_REFERENCES) =>
    ask(readSession, 'POST /sessions/{id}/turns', { id }, { prompt, attachments }),
  /** @param expectedEventCount refuses the turn where more has happened than the person saw */
  modeTurn: (
    id: string,
    prompt: string,
    taskMode: string,
    expectedEventCount: number,
    attachments = NO_REFERENCES,
  ) => {
    // Renames the arguments to the field names of the request. The count has no default, so the
    // caller must pass the number that belongs to what the person saw.
    const turn = { prompt, task_mode: taskMode, expected_event_count: expectedEventCount }
    return ask(readSession, 'POST /sessions/{id}/mode-turns', { id }, { ...turn, attachments })
  },
  steer: (id: string, prompt: string, attachments = NO_REFERENCES) =>
    ask(readSession, 'POST /sessions/{id}/steer', { id }, { prompt, attachments }),
  queue: (id: string, prompt: string, attachments = NO_REFERENCES) =>
    ask(readSession, 'POST /sessions/{id}/queue', { id }, { prompt, attachments }),
  // `instruction` is the id of a waiting instruction and fills the second placeholder. `runQueued`
  // sends such an id in the body instead, where null names none.
  removeQueued: (id: string, instruction: string) =>
    ask(readSession, 'DELETE /sessions/{id}/queue/{instruction}', { id, instruction }),
  steerQueued: (id: string, instruction: string) =>
    ask(readSession, 'POST /sessions/{id}/queue/{instruction}/steer', { id, instruction }),
  /** Refused with status 409 where nothing waits any more. */
  runQueued: (id: string, instructionId: string | null = null) =>
    ask(readSession, 'POST /sessions/{id}/queue/run', { id }, { instruction_id: instructionId }),
  cancel: (id: string) => ask(readSession, 'POST /sessions/{id}/cancel', { id }),
  // Every key holds a list, even for a single answer, as in `{ colour: ['red'] }`.
  answerQuestion: (
    id: string,
    question: string,
    answers: Readonly<Record<string, readonly string[]>>,
  ) => ask(readSession, 'POST /sessions/{id}/questions/{question}', { id, question }, { answers }),
  approve: (id: string, approval: string, decision: 'deny' | 'approve_once' | 'approve_session') =>
    ask(readSession, 'POST /sessions/{id}/approvals/{approval}', { id, approval }, { decision }),
  recoveryOptions: (id: string) =>
    ask(readRecoveryOptions, 'GET /sessions/{id}/recovery-options', { id }),
  // By default no computer is named and recreating is not allowed, so a caller has to ask for that
  // expressly. Both values are always sent. The `computer.id` of an entry from `recoveryOptions`
  // fits `computerId`.
  recover: (id: string, computerId: string | null = null, allowRecreate = false) => {
    const place = { computer_id: computerId, allow_recreate: allowRecreate }
    return ask(readSession, 'POST /sessions/{id}/recover', { id }, place)
  },
}
