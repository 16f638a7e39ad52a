import type { FrameErrorCode, FrameLimit } from '../../../shared/document-preview'

/** A file that cannot be shown, and why, in the words that the page understands. */
export class Refusal extends Error {
  override readonly name = 'Refusal'
  constructor(
    readonly code: FrameErrorCode,
    readonly limit?: FrameLimit,
    detail?: string,
  ) {
    super(detail ?? code)
  }
}
