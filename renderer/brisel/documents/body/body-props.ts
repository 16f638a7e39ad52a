import type { DocRecord, DocTab } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import type { SavedBatch } from '../api/documents-api'
import type { DocSelection } from '../../lib/artifacts/doc-request'
import type { AskFromDoc, DocComment } from './requests'

export interface DocBodyProps {
  readonly doc: DocRecord
  readonly tab: DocTab
  /** Whether the document may be changed now. */
  readonly editable: boolean
  /** Posts operations for this tab. */
  readonly apply: (ops: readonly DocOp[]) => Promise<SavedBatch | null>
  readonly noteTyping?: (blockId: string, ops: readonly DocOp[]) => void
  readonly flash?: ReadonlyMap<string, number>
  readonly changed?: ReadonlySet<string>
  readonly commented?: ReadonlySet<string>
  readonly highlighted?: ReadonlySet<string>
  readonly agentLive?: boolean
  readonly onAddTab?: () => void
  readonly nameTitle?: boolean
  readonly onNamed?: () => void
  readonly onAskAgent?: AskFromDoc
  readonly onComment?: (comment: DocComment) => Promise<boolean>
  readonly onSelectionChange?: (selection: DocSelection | null) => void
  /** Stores a picture, and answers what a block names it by. Tells its own failures. */
  readonly onUploadImage?: (file: File) => Promise<string | null>
  /** A press on a block begins a comment on it. */
  readonly commenting?: boolean
}
