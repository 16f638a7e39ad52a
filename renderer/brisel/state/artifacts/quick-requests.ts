/** What a person asked for beside an open artifact, and what became of it. */
import { textOf } from '../../../../shared/json'
import { formatList, sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { currentRevisionOf, refusalDetail } from '../../api/artifact-workspace'
import { refusalStatus } from '../../api/core'
import type { PageProblem } from '../../lib/artifacts/page-problems'
import { endOfExchange } from '../../lib/turn/message-rules'
import type { DisplayMessage, MessageAttachment } from '../../lib/turn/types'

/** The artifact's surroundings, as they are when they are asked for. */
export interface QuickEditPlace {
  readonly headRevisionId: () => string
  /** False where requests go straight to the chat. */
  readonly isDirect: () => boolean
  readonly picks: () => { readonly model: string | null; readonly reasoningEffort: string | null }
  readonly conversationId: () => string | null
  /** What the shown page reports to go wrong. */
  readonly problems: () => readonly PageProblem[]
  /** The request as the agent reads it in the chat. */
  readonly promptOf: (text: string) => string
  /** Answers whether it was sent. */
  readonly continueInChat: (
    prompt: string,
    images: readonly MessageAttachment[],
    id: string,
  ) => Promise<boolean>
  /** The artifact has another version now. */
  readonly onChanged: () => void
}

export type ReplyState =
  | 'running'
  | 'handing-off'
  | 'chat'
  | 'applied'
  | 'noop'
  | 'failed'
  | 'replied'
  | 'error'

export interface QuickReply {
  readonly state: ReplyState
  readonly route: 'agent' | 'reply' | 'edit' | null
  readonly stage: string
  readonly summary: string
  /** The person has asked the agent instead. */
  readonly isPassedOn: boolean
  /** The message with which it was put to the agent in the chat. */
  readonly chatKey: string
  /** Of the change that was made. Empty where there was none. */
  readonly editId: string
  readonly revisionId: string
  readonly previousRevisionId: string
  readonly undo: 'none' | 'offered' | 'running' | 'done'
  readonly undoError: string
  /** What went wrong, also after a part of the work. */
  readonly error: string
}

export interface QuickRequest {
  readonly id: string
  readonly text: string
  readonly images: readonly MessageAttachment[]
  /** The comment that asked for it. */
  readonly threadId: string | null
}

export interface QuickExchange extends QuickRequest {
  readonly reply: QuickReply
}

export const NEW_REPLY: QuickReply = {
  state: 'running',
  route: null,
  stage: '',
  summary: '',
  isPassedOn: false,
  chatKey: '',
  editId: '',
  revisionId: '',
  previousRevisionId: '',
  undo: 'none',
  undoError: '',
  error: '',
}

/** What went wrong, as people can use it. */
export function quickEditErrorText(error: unknown): string {
  const t = sharedTranslator('artifacts')
  if (refusalStatus(error) !== 409) return messageOf(error, t('quickEdit.errors.failed'))
  if (currentRevisionOf(error)) return t('quickEdit.errors.stale')
  const { reason, paths } = refusalDetail(error)
  switch (reason) {
    case 'files_changed': {
      const names = Array.isArray(paths) ? paths.map(textOf).filter(Boolean).slice(0, 3) : []
      return names.length > 0
        ? t('quickEdit.errors.filesChangedNamed', { paths: formatList(names) })
        : t('quickEdit.errors.filesChanged')
    }
    case 'already_undone':
      return t('quickEdit.errors.alreadyUndone')
    case 'repair_pending':
      return t('quickEdit.errors.repairPending')
    default:
      return t('quickEdit.errors.busy')
  }
}

export const undoErrorText = (error: unknown): string =>
  refusalStatus(error) === 404
    ? sharedTranslator('artifacts')('quickEdit.errors.undoGone')
    : quickEditErrorText(error)

export interface ChatAnswer {
  readonly text: string
  readonly isLive: boolean
  readonly needsPerson: boolean
  readonly hasFailed: boolean
}

/** Finds what the agent said in the chat to a request that went there. Null while it isn't there. */
export function findChatAnswer(
  messages: readonly DisplayMessage[],
  { chatKey }: Pick<QuickReply, 'chatKey'>,
): ChatAnswer | null {
  const asked = messages.findIndex(({ local_key: key }) => key && key === chatKey)
  if (asked === -1) return null
  const answers = messages.slice(asked + 1, endOfExchange(messages, asked))
  const said = answers.filter(({ role }) => role === 'assistant' || role === '_streaming')
  return {
    text: said.findLast(({ content }) => content)?.content ?? '',
    isLive: said.some(({ role }) => role === '_streaming'),
    needsPerson: said.some(({ steps = [] }) =>
      steps.some(
        (step) => step.badge === 'AskUser' && !step.data.answer && step.status !== 'completed',
      ),
    ),
    hasFailed: answers.some(({ role }) => role === 'error'),
  }
}
