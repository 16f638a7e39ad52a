import type { DocOp } from '../../../../shared/documents/operations/operation'

/** Where the caret goes: an end, or after so many characters of the text as it is read. */
export type CaretPlace = 'start' | 'end' | number

/** What a key comes to. Without one, it keeps its ordinary effect. */
export interface EditResult {
  readonly ops: readonly DocOp[]
  /** A text that its field shows at once. */
  readonly write?: { readonly id: string; readonly text: string }
  readonly focus?: { readonly id: string; readonly where: CaretPlace }
}
