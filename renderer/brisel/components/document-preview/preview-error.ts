/*
 * Defines how a failed preview is described, both as a plain record for passing around and as an
 * error to throw. Codes and limits join what a frame may report with what only the page can find
 * out, such as a timeout.
 */
import {
  DOCUMENT_PREVIEW_LIMITS,
  type FrameErrorCode,
  type FrameLimit,
} from '../../../../shared/document-preview'

export type PreviewErrorCode = FrameErrorCode | 'timeout'
type HostLimit = 'maxBytes' | 'readyTimeoutMs' | 'progressTimeoutMs'
export type PreviewLimit = FrameLimit | HostLimit

/** Why a file could not be shown. */
export interface PreviewFailure {
  readonly code: PreviewErrorCode
  readonly limit?: PreviewLimit
  readonly detail?: string
}

export class PreviewError extends Error {
  override readonly name = 'PreviewError'
  readonly limit: PreviewLimit | undefined
  constructor(
    readonly code: PreviewErrorCode,
    message: string = code,
    { limit, ...options }: ErrorOptions & { readonly limit?: PreviewLimit } = {},
  ) {
    super(message, options)
    this.limit = limit
  }
}

/** The limits that the page itself holds; the others bind the renderers. */
export const PREVIEW_HOST_LIMITS: Readonly<Record<HostLimit, number>> = Object.freeze({
  maxBytes: DOCUMENT_PREVIEW_LIMITS.maxBytes,
  readyTimeoutMs: DOCUMENT_PREVIEW_LIMITS.readyTimeoutMs,
  progressTimeoutMs: DOCUMENT_PREVIEW_LIMITS.progressTimeoutMs,
})
