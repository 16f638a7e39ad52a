import type { ModelCatalog } from './models/model-catalog'
import type { ProjectRecord } from './projects'
import type { TaskMode } from './task-modes/task-modes'
import type { ConnectionRef, MessageAttachment } from './turn/types'

/** What an answer is written as, where it is not a message. */
export type ComposerOutput = 'doc'

export interface ComposerMeta {
  readonly harness: string
  /** The id of the model, or the router's. */
  readonly model: string
  readonly output?: ComposerOutput
}

/** What a send answers when the text has to stay in the composer, though nothing went wrong. */
export const KEEP_TEXT = Symbol('keep text')

/**
 * Takes a message. The composer lets go of the text when the send has ended well, and keeps it, with
 * the error's message below, when it has failed.
 */
export type ComposerSend = (
  text: string,
  meta?: ComposerMeta | null,
  options?: { readonly output: ComposerOutput },
) => unknown

/** A text that is put into the composer from outside. */
export interface ComposerPrefill {
  readonly text: string
  /** A new one for each prefill, so that the same text counts again. */
  readonly bump: number
  /** Below what is there, instead of in its place. */
  readonly append?: boolean
  readonly select?: readonly [start: number, end: number]
  readonly send?: boolean
}

export interface ModelChoice {
  readonly id: string
  readonly name?: string
}

/** What model pickers know of the models besides their names. */
export interface ModelMeta extends Partial<
  Pick<
    ModelCatalog,
    | 'modelProviders'
    | 'modelFamilies'
    | 'modelEnabled'
    | 'modelDisabledReasons'
    | 'modelCoveredByTier'
    | 'modelEfforts'
  >
> {
  readonly planningReasoningEffort?: string | null
  /** The list is looked at: a good moment to read it anew. */
  readonly onRefresh?: () => void
  readonly modelsLoading?: boolean
  readonly modelsUnavailable?: boolean
  readonly onRetryModels?: () => void
}

export interface ComposerConnector extends ConnectionRef {
  readonly display_name?: string
}

export interface BrowserSwitch {
  readonly on: boolean
  readonly onChange: (on: boolean) => void
  readonly agentLabel: string
}

export interface ComposerProps {
  readonly onSend: ComposerSend
  readonly streaming?: boolean
  readonly onStop?: () => void

  /** The task whose draft is written. Without it and `draftKey`, the draft of a new task. */
  readonly conversationId?: string | null
  readonly draftKey?: string | null
  /** What the agent has asked. The text answers it, and why it could not goes with the question. */
  readonly questionId?: string
  readonly placeholder?: string
  readonly disabled?: boolean
  /** The caret is in the field from the start, unless something else has the focus. */
  readonly startsFocused?: boolean
  /** Decides alone whether a text can be sent. */
  readonly canSend?: ((text: string) => boolean) | null
  readonly onValueChange?: (text: string) => void
  readonly onTypingChange?: (typing: boolean) => void
  readonly prefill?: ComposerPrefill | null
  readonly taskMode?: TaskMode | null
  readonly onClearTaskMode?: () => void

  readonly attachments?: readonly MessageAttachment[]
  readonly onAttachFiles?: (files: readonly File[]) => unknown
  readonly onRemoveAttachment?: (id: string) => void

  readonly model?: ModelChoice | null
  readonly onModelChange?: (model: ModelChoice) => void
  readonly models?: readonly ModelChoice[]
  readonly modelMeta?: ModelMeta
  /** Empty: the model's own default. */
  readonly effort?: string
  readonly onEffortChange?: (level: string) => void
  readonly onOpenSettings?: (section: string) => void

  readonly connectors?: readonly ComposerConnector[]
  readonly disabledConnections?: readonly ConnectionRef[]
  readonly onUpdateConnectorMute?: (
    connector: ComposerConnector,
    currentlyDisabled: boolean,
  ) => unknown
  readonly onNavigateToConnectors?: () => void
  readonly browserSwitch?: BrowserSwitch | null

  readonly project?: ProjectRecord | null
  readonly projects?: readonly ProjectRecord[]
  readonly onProjectChange?: (project: ProjectRecord) => void
  /** Project and model belong to a task that has begun. */
  readonly metaReadOnly?: boolean
  readonly modelReadOnly?: boolean
  readonly hideMeta?: boolean
  /** Says model and harness with each message, as a new task needs them. */
  readonly sendsMeta?: boolean
}
