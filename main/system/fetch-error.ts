import { errorCode } from './fs-retry'

/** One line with the cause of a failed request, which the client's own "fetch failed" hides. */
export function describeFetchError(error: unknown): string {
  const text = messageOf(error)
  if (!(error instanceof Error) || error.cause === undefined || error.cause === null) return text
  const code = errorCode(error.cause)
  return `${text} (${code ? `${code}: ` : ''}${messageOf(error.cause)})`
}

const messageOf = (value: unknown) => (value instanceof Error ? value.message : String(value))
