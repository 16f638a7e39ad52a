/*
 * Turns untyped message data from a preview frame into a small set of known shapes, or into null.
 * The ready message is checked on its own, as it comes over the window before there is a port; the
 * rest goes through one parser that first compares the token and then the fields of each type.
 * Results are built anew from checked fields, so extra properties never get past this point.
 */
import {
  PREVIEW_FRAME_NAME,
  PREVIEW_TYPES,
  type FrameErrorCode,
  type FrameLimit,
  type RenderSummary,
} from '../../../../shared/document-preview'
import { isRecord } from '../../../../shared/json'
import type { PreviewFailure } from './preview-error'

const LONGEST_NAME = 256
const LONGEST_DETAIL = 200

const CODES: readonly FrameErrorCode[] = [
  'too-large',
  'zip-limit',
  'parse-failed',
  'unsupported',
  'protected',
  'internal',
]
/**
 * Only limits that hold inside the frame. The page's own, such as maxBytes and the timeouts, are
 * refused when a frame names them.
 */
const LIMITS: readonly FrameLimit[] = [
  'maxInflatedBytes',
  'maxZipEntryInflatedBytes',
  'maxZipEntries',
  'maxDocxNodes',
]

/** What a frame may say, checked: a file's script could have written it. */
export type FrameMessage =
  | { readonly type: 'progress' }
  | { readonly type: 'rendered'; readonly summary: RenderSummary }
  | { readonly type: 'asset-request'; readonly requestId: number; readonly name: string }
  | { readonly type: 'draw'; readonly id: number; readonly state: 'start' | 'end' }
  | { readonly type: 'error'; readonly failure: PreviewFailure }

/**
 * Fractions pass, but NaN, Infinity and negative numbers do not. Where whole numbers are needed,
 * the caller checks for that as well.
 */
const isCount = (value: unknown): boolean =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0
const isId = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0
const oneOf = <Value>(values: readonly Value[], value: unknown): Value | undefined =>
  values.find((each) => each === value)

/** That a frame took too long is not its own to say. Nothing for an error that it may not name. */
export function acceptFrameError(code: unknown, limit: unknown): PreviewFailure | null {
  // What passes depends on the pair: zip-limit goes with or without a limit, too-large needs one,
  // and the other codes must come without. So parse-failed with maxZipEntries gives null, and so
  // does a limit of null, since only undefined counts as left out.
  const known = oneOf(CODES, code)
  if (!known) return null
  if (limit === undefined) return known === 'too-large' ? null : { code: known }
  const reached = oneOf(LIMITS, limit)
  return reached && (known === 'too-large' || known === 'zip-limit')
    ? { code: known, limit: reached }
    : null
}

function readSummary(value: unknown): RenderSummary | null {
  if (!isRecord(value)) return null
  const { units, truncated } = value
  const type = oneOf(PREVIEW_TYPES, value['type'])
  if (!type || !Number.isInteger(units) || !isCount(units) || typeof truncated !== 'boolean') {
    return null
  }
  return { type, units: Number(units), truncated }
}

export const isReadyMessage = (data: unknown, token: string): boolean =>
  isRecord(data) &&
  data['source'] === PREVIEW_FRAME_NAME &&
  data['type'] === 'ready' &&
  data['token'] === token

/** Nothing for whatever is not exactly as agreed. */
export function parseFrameMessage(data: unknown, token: string): FrameMessage | null {
  if (!isRecord(data) || data['token'] !== token) return null
  switch (data['type']) {
    case 'progress': {
      // The numbers are checked and then dropped, as the message matters only as a sign of life.
      // An unknown total must be sent as null; leaving it out fails the check.
      const { done, total } = data
      return isCount(done) && (total === null || isCount(total)) ? { type: 'progress' } : null
    }
    case 'rendered': {
      const summary = readSummary(data['summary'])
      return summary && { type: 'rendered', summary }
    }
    case 'asset-request': {
      const { requestId, name } = data
      // A name of 256 characters passes and one of 257 does not. Whether such an asset exists is
      // left to whoever serves the request.
      if (!isId(requestId) || typeof name !== 'string' || name.length > LONGEST_NAME) return null
      return { type: 'asset-request', requestId, name }
    }
    case 'draw': {
      const state = oneOf(['start', 'end'] as const, data['state'])
      return isId(data['id']) && state ? { type: 'draw', id: data['id'], state } : null
    }
    case 'error': {
      const failure = acceptFrameError(data['code'], data['limit'])
      // A detail of the wrong type or an empty one is left out without spoiling the error; a long
      // one is cut to 200 characters.
      const detail = typeof data['detail'] === 'string' && data['detail'].slice(0, LONGEST_DETAIL)
      return failure && { type: 'error', failure: detail ? { ...failure, detail } : failure }
    }
    default:
      return null
  }
}
