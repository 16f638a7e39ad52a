import { asRecord, isRecord, parseJson, trimmed } from '../../../shared/json'
import { sharedTranslator } from '../../lib/i18n'

export interface ErrorBody {
  readonly message: string
  readonly code: string | null
}

export interface RetryHints {
  /** Whole seconds. */
  readonly retry_after: number | null
  /** ISO 8601. */
  readonly retry_at: string | null
}

/** The first value that is a text with something to read in it. */
export const firstText = (...values: readonly unknown[]): string =>
  values.find((value): value is string => typeof value === 'string' && value.trim() !== '') ?? ''

const entryText = (entry: unknown): string =>
  (isRecord(entry) && firstText(entry['msg'])) || JSON.stringify(entry)

/** What a refused request says, whoever wrote the body: the server, a framework, or a proxy. */
export function parseErrorBody(text: unknown): ErrorBody {
  const written = trimmed(text)
  const body = parseJson(written)
  // A proxy's error page is nothing to show in a sentence.
  if (body === undefined) return { message: written.startsWith('<') ? '' : written, code: null }
  if (!isRecord(body)) return { message: '', code: null }
  const { detail, error } = body
  const inDetail = asRecord(detail)
  const message = firstText(
    detail,
    inDetail['message'],
    Array.isArray(detail) && detail.map(entryText).join(', '),
    body['title'],
    body['message'],
    isRecord(error) && error['message'],
  )
  return { message, code: firstText(body['code'], inDetail['code']) || null }
}

const NO_HINTS: RetryHints = { retry_after: null, retry_at: null }

/** The three forms of a date that a header may have. The last one leaves out that it is GMT. */
const HTTP_DATES = [
  /^[A-Z][a-z]{2}, \d{2} [A-Z][a-z]{2} \d{4} \d{2}:\d{2}:\d{2} GMT$/,
  /^[A-Z][a-z]+day, \d{2}-[A-Z][a-z]{2}-\d{2} \d{2}:\d{2}:\d{2} GMT$/,
  /^[A-Z][a-z]{2} [A-Z][a-z]{2} [ \d]\d \d{2}:\d{2}:\d{2} \d{4}$/,
]

export function parseRetryAfter(value: unknown, now = Date.now()): RetryHints {
  const text = trimmed(value)
  const isDate = HTTP_DATES.some((form) => form.test(text))
  const at = /^\d+$/.test(text)
    ? now + Number(text) * 1000
    : isDate
      ? Date.parse(text.endsWith('GMT') ? text : `${text} GMT`)
      : Number.NaN
  const moment = new Date(at)
  if (Number.isNaN(moment.getTime())) return NO_HINTS
  return {
    retry_after: Math.max(0, Math.ceil((at - now) / 1000)),
    retry_at: moment.toISOString(),
  }
}

interface Refused {
  readonly status: number
  readonly message: string
  readonly fallback: string
  readonly fileUpload?: boolean
}

/** The sentence that people read about a refused request. */
export function httpRefusalText({ status, message, fallback, fileUpload }: Refused): string {
  if (message || status !== 413) return message || fallback
  const size = fileUpload ? 'uploadTooLarge' : 'requestTooLarge'
  return sharedTranslator('projects')(`messages.httpRefusal.${size}`)
}
