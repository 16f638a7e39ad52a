import type { ReactNode } from 'react'
import type { Health } from '../api/core'
import type { ModelCatalog } from '../lib/models/model-catalog'
import type { ProjectRecord } from '../lib/projects'
import type { ApprovalSettings } from '../lib/turn/browser-approvals'
import type {
  DisplayMessage,
  DocContext,
  MessageAttachment,
  QueuedMessage,
  TaskRecord,
} from '../lib/turn/types'

type Attachments = readonly MessageAttachment[]

export interface SendOptions {
  readonly docContext?: DocContext | null
  readonly output?: unknown
}

/**
 * What a person can do in the chat. Each is optional: what is missing has no button. They may be new
 * functions at each render; the chat's rows are not drawn again for that.
 */
export interface ChatHandlers {
  readonly onSend?: (text: string, attachments: Attachments, options?: SendOptions) => unknown
  readonly onSwitchToRuvAndResend?: (
    text: string,
    attachments: Attachments,
    options?: SendOptions,
  ) => unknown
  readonly onStop?: () => void
  /** Puts a text into the composer. */
  readonly onPrefillComposer?: (text: string, options: { readonly append: boolean }) => void
  readonly onLoadEarlierMessages?: (options?: { readonly auto?: boolean }) => void
  readonly onDeleteTurn?: (target: string | { readonly localRow: DisplayMessage }) => void
  readonly onQuestionAnswered?: (
    result: { readonly status?: string },
    taskId: string,
    questionId: string,
  ) => void
  readonly onSaveAskToApprove?: (askToApprove: boolean) => Promise<unknown>

  readonly onPinTask?: (task: TaskRecord) => void
  readonly onUnpinTask?: (id: string) => void
  readonly onRenameTask?: (id: string, title: string) => void
  readonly onDeleteTask?: (id: string) => void
  readonly onMoveTaskToProject?: (task: TaskRecord) => void
  readonly onOpenProject?: (project: ProjectRecord) => void
  readonly onOpenProjectsList?: () => void
  readonly onOpenSettings?: (section: string) => void

  readonly onRemoveFromQueue?: (itemId: string) => void
  readonly onAddQueuedToTask?: (itemId: string) => void
  readonly onResendQueued?: (itemId: string) => void
  readonly onMoveAddonToQueue?: (addonId: string, text: string) => void
}

export interface ChatViewProps extends ChatHandlers {
  readonly task: TaskRecord
  readonly project?: ProjectRecord | null
  /**
   * The composer. It stands under the transcript and reads what it shows by itself, so that it is not
   * drawn again with each frame of an answer.
   */
  readonly composer?: ReactNode
  readonly health?: Health
  readonly agentLabel?: string
  /** The model of the task as it is now. */
  readonly model?: string | null
  readonly modelLabels?: ModelCatalog['modelLabels']
  /** The tasks whose turn runs, here or on the server alone. */
  readonly inFlightSet?: ReadonlySet<string>
  readonly deletingTurnMessageId?: string | null
  readonly loadingEarlierMessages?: boolean
  readonly queuedMessages?: readonly QueuedMessage[]
  readonly approvals?: ApprovalSettings
  readonly showFigureSources?: boolean
  /** One side of a comparison: the transcript alone. */
  readonly pane?: boolean
}
