import type { SupportedLocale } from '../../shared/i18n/locales'
import type { JsonRecord } from '../../shared/json'
import type { Item } from '../../node/collection'
import type { TaskBrowser } from './browser/task-browser'
import type { DocumentDesk } from '../documents/desk'
import type { NewArtifact } from '../store/artifacts'
import type { Texts } from './texts/texts'

/** One event of a turn, as the page reads it from the stream. */
export interface TurnEvent extends JsonRecord {
  readonly type: string
}

export interface Task {
  readonly conversationId: string
  /** What the person wrote, with the context that the app added for the agent. */
  readonly input: string
  readonly attachments: readonly AttachedFile[]
  /** The person wants the answer as a document. */
  readonly asDocument: boolean
  /** What the page tells of the document that the person has open. */
  readonly docContext?: JsonRecord
  /** What was said before. */
  readonly history: readonly HistoryEntry[]
  /** What holds for every task here: the project's instructions, and what was learnt before. */
  readonly instructions: string
  /** Those of which the instructions speak. */
  readonly skills: readonly Item[]
  /** Where the project's own files lie. */
  readonly projectFolder: string
  /** The files that the agent made in this task, where they lie now, by the titles of their cards. */
  readonly files: readonly { readonly path: string; readonly title: string }[]
  readonly model: string | null
  readonly effort: string | null
  /** Nobody is there who could try again. */
  readonly isUnattended?: boolean
  /** Another model has the same task: the person looks at what both make of it. */
  readonly isCompared?: boolean
  /** The app's language, for what the agent says on its own account. */
  readonly locale: SupportedLocale
  /** Calls that the model wrote into its answers by itself, and that were not made. */
  readonly ownCalls?: readonly string[]
  /** Notices that the person has had in this task. */
  readonly noticed: readonly string[]
  /** The person keeps the agent from the browser in this task. */
  readonly browserOff?: boolean
  /** The names of the tools that it may use. All, where it names none. */
  readonly tools?: readonly string[]
}

export interface HistoryEntry {
  readonly role: 'user' | 'assistant'
  readonly content: string
  readonly attachments: readonly AttachedFile[]
}

export interface AttachedFile {
  readonly name: string
  readonly mime: string
  readonly path: string
}

/** How an agent's work came to an end. A stop by the person is not told here. */
export type Outcome =
  | { readonly kind: 'done' }
  | { readonly kind: 'incomplete'; readonly reason: string }
  | Failure

interface Failure {
  readonly kind: 'failed'
  /** A code that the page has a notice for, or none that it knows. */
  readonly code: string
  /** What happened, for people. */
  readonly error: string
  readonly more: JsonRecord
}

export const done: Outcome = { kind: 'done' }

export const failed = (code: string, error: string, more: JsonRecord = {}): Failure => ({
  kind: 'failed',
  code,
  error,
  more,
})

export const turnLost = failed(
  'turn_lost',
  'The local server stopped while this answer was being written.',
)

/** A thought without a word changes nothing on the page, which gives up on a turn that is silent. */
export const signOfLife: TurnEvent = {
  type: 'response.in_progress',
  thought_role: 'thought.progress',
  subtype: 'reasoning',
  content: '',
}

/** The name of work in the browser. The page words it by itself, from what its progress tells. */
export const BROWSER_WORK = 'browser'

/** Whoever answers a task: a scenario, or a model somewhere. */
export type Agent = (task: Task, stage: Stage) => Promise<Outcome>

/** What an agent can do while it works. Every wait is rejected when the person stops it. */
export interface Stage {
  readonly signal: AbortSignal
  readonly emit: (event: TurnEvent) => void
  /** Adds to the text of the answer. The page may take its beginning for a thought aloud. */
  readonly write: (text: string) => void
  /** Adds to it, too, and lets the page show it as the answer from its first word on. */
  readonly answer: (text: string) => void
  /** Takes back the end of what was answered last. */
  readonly takeBack: (length: number) => void
  /** Tells the person what no model says: each thing once in a task, or once for each name. */
  readonly notice: (notice: keyof Texts['notices'], names?: readonly string[]) => void
  /** Adds to the thought that is shown while the agent works. */
  readonly think: (text: string) => void
  readonly startTool: (tool: ToolCall) => ToolRun
  readonly ask: (question: Question) => Promise<Answer>
  /** Keeps a file and shows it as a card under the answer. */
  readonly createArtifact: (file: NewArtifact) => Promise<JsonRecord>
  /** The documents that it writes together with the person. */
  readonly documents: DocumentDesk
  /** What goes wrong in an artifact where the person has it open. It is shown there anew. */
  readonly checkOnScreen: (slug: string) => Promise<readonly string[]>
  /** What the person added since the last look. Taking it tells them that it was read. */
  readonly takeAddons: () => readonly string[]
  readonly addonsRead: () => readonly string[]
  /** The whole text written so far, which figure positions refer to. */
  readonly written: () => string
  /** The browser that belongs to this task. */
  readonly browser: TaskBrowser
  /** Cuts every listener off, as a lost connection would. The work goes on. */
  readonly dropConnections: () => void
}

export interface ToolCall {
  readonly name: string
  readonly args: JsonRecord
}

export interface ToolRun {
  readonly id: string
  readonly progress: (text: string) => void
  readonly end: (result: string, ok?: boolean) => void
}

export interface Question {
  /** Some questions are known by their id, such as an approval of a browser step. */
  readonly id?: string
  readonly prompt: string
  readonly options: readonly {
    readonly value: string
    readonly label: string
    readonly detail?: string
  }[]
  readonly many?: boolean
  readonly allowCustom?: boolean
  /** With 0 nobody waits: the page takes the answer to an agent's last question as a message. */
  readonly timeoutS?: number
  /** The answer may come by another way than the chat, with values that nobody can choose there. */
  readonly elsewhere?: () => Promise<readonly string[]>
}

export interface Answer {
  readonly status: 'answered' | 'cancelled' | 'timeout'
  readonly values: readonly string[]
  readonly text: string
}
