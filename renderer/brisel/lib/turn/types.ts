/**
 * What the page knows of tasks, their messages and the agent's turns. Everything here is read-only:
 * a change makes a new record, and what did not change stays the same object.
 */
import type { JsonRecord } from '../../../../shared/json'

/** One event of a turn's stream, as the local server sends it. Its fields depend on `type`. */
export interface TurnStreamEvent extends JsonRecord {
  readonly type?: string
  /** When it happened, in milliseconds. Without it the page's clock counts. */
  readonly at_ms?: number
}

// --- A turn ---------------------------------------------------------------------------------

export type TurnStatus = 'pending' | 'thinking' | 'streaming' | 'done' | 'error'

/** The state of one turn, folded from its events by `applyTurnEvent`. Times are in milliseconds. */
export interface TurnActivity {
  readonly responseId: string | null
  readonly conversationId: string | null
  readonly status: TurnStatus
  readonly startedAt: number | null
  readonly endedAt: number | null
  /** In the order in which they are shown. */
  readonly steps: readonly TurnStep[]
  readonly currentThought: CurrentThought | null
  /** What was written since the last tool began. `answerOf` and `preAnswerTextOf` tell them apart. */
  readonly bodyText: string
  readonly bodyIsAnswer: boolean
  /** The first take that the answer replaced. It comes back when the answer turns out to be a note. */
  readonly takeBeforeAnswer: FirstTake | null
  readonly bodyTextMap: BodyTextMap
  readonly firstTake: FirstTake | null
  readonly harness: string | null
  readonly error: string | null
  readonly errorCode: string | null
  readonly assistantMessageId: string | null
  readonly userMessageId: string | null
  /** `user_stopped` after a stop. */
  readonly incompleteReason: string | null
  readonly figureSources: FigureSourceTable | null
  /** All that the agent wrote in this turn, as the server has it. */
  readonly answerText: string | null
}

export interface CurrentThought {
  readonly text: string
  readonly startedAt: number
  /** Set when it is no thought but the reason of a wait. */
  readonly kind?: 'model_wait' | 'rate_limited'
}

/** A short provisional answer, shown until the real one comes. */
export interface FirstTake {
  readonly text: string
  readonly done: boolean
  /** Withdrawn for good. */
  readonly cleared?: boolean
  /** It stays to be read, but takes no more text. */
  readonly ended?: boolean
}

/** Which stretches of the whole output text make up `bodyText`. */
export interface BodyTextMap {
  readonly sourceLength: number
  readonly ranges: readonly TextRange[]
}
/** From the first position up to, but without, the second. */
export type TextRange = readonly [start: number, end: number]

// --- The steps of a turn --------------------------------------------------------------------

export type StepStatus = 'in_progress' | 'completed'
export type CellStatus = 'ok' | 'timeout' | 'error'

interface StepFields {
  readonly id: string
  /** Show `stepTitle` instead: a first note may have a phrase that stands in for it. */
  readonly label: string
  readonly icon: string | null
  readonly status: StepStatus
  readonly startedAt: number | null
  readonly completedAt: number | null
  readonly output: string | null
  readonly result: unknown
  readonly standIn?: string
  readonly reasoningStartedAt?: number | null
  readonly executionStartedAt?: number | null
  readonly executionCompletedAt?: number | null
  readonly executionDurationMs?: number | null
  readonly cellStatus?: CellStatus | null
  readonly stderr?: string | null
  readonly _toolUseId?: string | null
  readonly _isScratchpad?: boolean
  readonly _isToolCall?: boolean
  readonly _scratchpadTabId?: string | null
  readonly _artifactKey?: string
  readonly _skillKey?: string
  readonly _connectorKey?: string
  readonly _questionKey?: string
}

interface StepOf<Badge extends string, Data> extends StepFields {
  readonly badge: Badge
  readonly data: Data
}

export type NoteStep = StepOf<'Note', null>
/** A tool at work: `data` holds what it was called with. */
export type ToolStep = StepOf<'Tool', JsonRecord>
/** One line of what a running tool tells. */
export type ToolProgressStep = StepOf<'ToolProgress', null>
/** A piece of code that the agent runs: `data` holds the cell once its code has arrived. */
export type ScriptStep = StepOf<'Script', JsonRecord | null>
export type MessageStep = StepOf<'Message', { readonly markdown: string }>
export type ImageStep = StepOf<'Image', GeneratedImage>
export type ArtifactStep = StepOf<'Artifact', ArtifactStepData>
export type SkillStep = StepOf<'Skill', SkillStepData>
export type ConnectorStep = StepOf<'Connector', JsonRecord>
export type AskUserStep = StepOf<'AskUser', AskUserRequest>
export type BrowserStep = StepOf<'Browser', { readonly sessionId: string | null }>
export type BrowserActionStep = StepOf<'BrowserAction', null>
export type AddonStep = StepOf<'Addon', AddonStepData>
/** Stands for an answered question about a step in the browser. */
export type BrowserApprovalStep = StepOf<'BrowserApproval', BrowserApprovalSummary>
/** Stands for a time in which the person had the browser. */
export type BrowserHandOverStep = StepOf<'BrowserHandOver', BrowserHandOverSummary>

export type TurnStep =
  | NoteStep
  | ToolStep
  | ToolProgressStep
  | ScriptStep
  | MessageStep
  | ImageStep
  | ArtifactStep
  | SkillStep
  | ConnectorStep
  | AskUserStep
  | BrowserStep
  | BrowserActionStep
  | AddonStep
  | BrowserApprovalStep
  | BrowserHandOverStep

export interface GeneratedImage {
  readonly path: string
  readonly name: string
  readonly width: number | null
  readonly height: number | null
  readonly mimeType: string
  readonly model: string
  readonly prompt: string
}

/** The artifact's own fields, with those that every card reads. Texts are empty when not known. */
export interface ArtifactStepData extends JsonRecord {
  readonly title: string
  readonly file_path: string
  readonly path: string
  readonly ext: string
  readonly action: string
  readonly id: string
  readonly slug: string
  readonly publishedUrl: string
  readonly projectId: string
  readonly projectName: string
  readonly serveUrl: string
}

export interface SkillStepData {
  readonly slug: string
  readonly label: string
  readonly name: string
  readonly description: string
  readonly instructions: string
  readonly skill_md: string
  readonly files: readonly unknown[]
  readonly projects?: readonly unknown[]
}

/** A question of the agent to the person. */
export interface AskUserRequest {
  readonly question_id: string
  readonly prompt: string
  readonly options: readonly AskUserOption[]
  readonly select: 'one' | 'many'
  readonly allow_custom: boolean
  readonly timeout_s: number | null
  readonly held_at_ms: number | null
  readonly answer: AskUserAnswer | null
}
export interface AskUserOption {
  readonly value: string
  readonly label?: string
  readonly detail?: string
}
export interface AskUserAnswer {
  readonly status: string
  readonly values: readonly string[]
  readonly text: string
}

export interface BrowserApprovalSummary {
  readonly approved: boolean
  readonly sessionId: string | null
  readonly pills: { readonly url: string; readonly site: string; readonly action: string } | null
}
export interface BrowserHandOverSummary {
  readonly outcome: 'done' | 'stopped' | 'ended'
  readonly site: string
  readonly reason: string
}

// --- Messages written while a turn runs -----------------------------------------------------

export type AddonState =
  | 'sending'
  | 'discarded'
  | 'added'
  | 'withdrawing'
  | 'withdrawn'
  | 'read'
  | 'returned'
  | 'saved'
/** Who let a message join the running turn: the person, or the server's own judgement. */
export type AddonDecider = 'user' | 'tavik'

export interface AddonStepData {
  readonly addon_id: string | null
  readonly local_key: string | null
  readonly text: string
  readonly state: AddonState
  readonly decided_by: AddonDecider | null
}

/** Where a message is that the server is not known to have. */
export type MessageState =
  /** It goes out once the running turn has ended. */
  | 'waiting'
  /** It may have arrived. Only the person can say whether it goes out again. */
  | 'unconfirmed'
  /** The running turn is asked to take it: by the window, or as the person wants it. */
  | 'addonOffer'
  | 'addonPending'
  /** It has left, and stands in the talk. */
  | 'sent'
  /** A running turn has it, and may still give it back. */
  | 'taken'
  /** It answers a question of the running turn. */
  | 'answer'

/** A message that the server is not known to have. */
export interface QueuedMessage {
  /** It has had it since it was written, and the server keeps it. */
  readonly id: string
  readonly state: MessageState
  readonly text: string
  readonly attachments: readonly MessageAttachment[]
  readonly disabledConnections: readonly ConnectionRef[]
  readonly queuedReason?: string | null
  readonly output?: unknown
  readonly docContext?: DocContext | null
  /** When it last left for the server, which may have it after all. */
  readonly sentAt?: number
}

// --- Messages and tasks ---------------------------------------------------------------------

/** A connection that a task may not use. */
export interface ConnectionRef {
  readonly engine: string
  readonly name: string
}

export interface MessageAttachment {
  readonly id: string
  readonly name?: string
  readonly mime?: string
  readonly size?: number
  readonly source?: string
  readonly kind?: string
  /** Chosen, not uploaded yet. */
  readonly pendingFile?: File
  readonly extractionStatus?: string
  readonly note?: string
  readonly textPreview?: string
}

/** The document that a message is about. */
export interface DocContext extends JsonRecord {
  readonly request?: unknown
  readonly selection?: unknown
}

export type MessageRole =
  | 'user'
  | 'assistant'
  /** The one live row of a running turn. */
  | '_streaming'
  /** Says that something goes on before there is an answer. */
  | 'activity'
  | 'error'
  | 'provider_required'

/** One row of a task's messages. Rows that only this window knows have no `id`. */
export interface DisplayMessage extends FailureFields {
  readonly id?: string
  readonly role: MessageRole
  readonly content?: string
  readonly created_at?: string | number
  readonly createdAt?: string | number
  readonly metadata?: JsonRecord | null

  // What a person wrote.
  readonly attachments?: readonly MessageAttachment[]
  readonly docContext?: DocContext | null
  readonly output?: unknown
  /** Set when it joined a running turn: the response that it joined. */
  readonly addon_of_turn?: string | null
  readonly addon_id?: string | null
  /** What this window calls it. The server keeps that, too. */
  readonly local_key?: string | null
  readonly decided_by?: string | null
  /** It joined a turn that this page does not hold. */
  readonly _addon?: { readonly decidedBy: AddonDecider | null }
  readonly _unsent?: boolean

  // What the agent did.
  readonly steps?: readonly TurnStep[]
  readonly startedAt?: number | null
  readonly endedAt?: number | null
  readonly harness?: string | null
  readonly figureSources?: FigureSourceTable | null
  readonly incompleteReason?: string | null
  readonly quickEditGroup?: JsonRecord
  readonly connectorPrompt?: ConnectorPrompt
  /** As stored, before `normalizeHistory` turns them into steps. */
  readonly events?: readonly TurnStreamEvent[]
  readonly streamStatus?: TurnStatus
  readonly currentThought?: CurrentThought | null
  readonly firstTake?: FirstTake | null
  readonly _roundText?: string
  readonly _responseId?: string
  readonly _turnComplete?: boolean

  // Rows that hold a place.
  readonly kind?: string
  readonly phase?: string
  readonly state?: 'running' | 'done'
  readonly placeholder?: boolean
  readonly _label?: string
  readonly _placeholderLabel?: string

  // A turn that this window lost sight of.
  readonly _dropped?: boolean
  readonly _reconnecting?: boolean
}

/** A service that is being connected, with the form that does it. */
export interface ConnectorPrompt {
  readonly label: string
  readonly form: JsonRecord
  readonly logo?: string
  readonly logoUrl?: string
  readonly color?: string
  /** The connection whose place the new one takes. Without a name it can't be removed from here. */
  readonly changes?: ConnectionRef
}

/** Why a turn failed, as far as the server says. */
export interface FailureFields {
  readonly code?: string | null
  readonly reconnectable?: boolean | null
  readonly providerLabel?: string | null
  readonly failedModel?: string | null
  readonly retryAfter?: number | null
  readonly retryAt?: string | null
  readonly resetAt?: string | null
  readonly allowanceWindow?: '5h' | '7d' | null
  readonly requiredTier?: 'plus' | 'pro' | null
  readonly budgetScope?: string | null
  readonly budgetPeriod?: string | null
  readonly budgetModel?: string | null
  readonly requestId?: string | null
}

export type TaskStatus = 'idle' | 'active' | 'error'

/** One task: a conversation on the local server, with what the window holds of it. */
export interface TaskRecord {
  /** Begins with `tmp-` until the server has one. */
  readonly id: string
  readonly title: string
  readonly subtitle?: string
  /** Whether home lists it as active: people may clear that. Whether it runs, `isRunning` tells. */
  readonly status?: TaskStatus
  /** Oldest first. */
  readonly messages: readonly DisplayMessage[]
  readonly messagesStatus?: 'loading' | 'loaded' | 'unavailable'
  readonly hasMoreMessages?: boolean
  readonly messagesCursor?: string | null
  readonly projectName?: string | null
  readonly projectId?: string | null
  readonly projectPath?: string | null
  readonly model?: string | null
  /** Empty: the model's own default. */
  readonly reasoningEffort?: string | null
  readonly harness?: string | null
  readonly attachments?: readonly MessageAttachment[]
  readonly disabledConnections?: readonly ConnectionRef[]
  readonly browserOff?: boolean
  readonly pinned?: boolean
  readonly scheduledId?: string | null
  readonly updatedAt?: string | number | null
  readonly createdAt?: string | number | null
  readonly usageNotices?: readonly TaskUsageNotice[]
  /** The id that it had before the server named it. */
  readonly renamedFrom?: string
}

/** A notice about the plan's usage, shown after the message that it came with. */
export interface TaskUsageNotice {
  readonly anchorId: string | null
  readonly createdAt: number
  readonly kind: string
  readonly resetsAt?: string | null
  readonly fractionLeft?: number | null
  readonly window?: string | null
  readonly percentUsed?: number | null
  readonly onWallet?: boolean
}

// --- Where the figures of an answer come from -----------------------------------------------

export interface FigureSourceTable {
  readonly project_id: string | null
  readonly steps: readonly FigureSourceStep[]
  readonly figures: readonly Figure[]
}

export interface FigureSourceStep {
  readonly tool_use_id: string
  readonly kind: 'query' | 'file' | 'web' | 'step'
  readonly label: string
  readonly path: string | null
  readonly attachment_id: string | null
  readonly url: string | null
  readonly queries: readonly string[]
  readonly requests: readonly string[]
}

/** A figure as it stands in the text, between two positions of it. */
export interface Figure {
  readonly start: number
  readonly end: number
  readonly text: string
  readonly origin: 'step' | 'question' | 'none' | 'earlier_answer'
  readonly sources: readonly { readonly tool_use_id: string; readonly page: number | null }[]
}
