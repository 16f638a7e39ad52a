import { errorCode } from './fs-retry'

/** What a failure says. One that stands for several tries has no words of its own. */
export function messageOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  const [first] = error instanceof AggregateError ? error.errors : []
  return error.message || first === undefined ? error.message : messageOf(first)
}

/** One line with the cause of a failed request, which the client's own "fetch failed" hides. */
export function describeFetchError(error: unknown): string {
  const text = messageOf(error)
  if (!(error instanceof Error) || error.cause === undefined || error.cause === null) return text
  const code = errorCode(error.cause)
  return `${text} (${code ? `${code}: ` : ''}${messageOf(error.cause)})`
}
