/**
 * Reads what comes from outside: answers, files, messages. Nothing is trusted to have the kind that
 * it should. What a caller trims, or takes for missing, stays with the caller.
 */
export type JsonRecord = Readonly<Record<string, unknown>>

/** Whether a value from outside is an object with names, not a list. */
export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const isString = (value: unknown): value is string => typeof value === 'string'
/** Whether a value from outside is a text with something in it. */
export const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

export const textOrNull = (value: unknown): string | null => (isText(value) ? value : null)
export const flagOrNull = (value: unknown): boolean | null =>
  typeof value === 'boolean' ? value : null

/** The text as it came, or an empty one. A number is no text here; `textOf` takes it for one. */
export const asText = (value: unknown): string => (typeof value === 'string' ? value : '')
export const trimmed = (value: unknown): string => asText(value).trim()
export const trimmedOrNull = (value: unknown): string | null => trimmed(value) || null
export const asRecord = (value: unknown): JsonRecord => (isRecord(value) ? value : {})
export const asList = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])

/** The entries of a list that are of this kind. */
export const recordsOf = (value: unknown): readonly JsonRecord[] => asList(value).filter(isRecord)
export const textsOf = (value: unknown): readonly string[] => asList(value).filter(isString)

/** A text, or a number written out: ids and versions come as either. */
export const readText = (value: unknown): string | undefined =>
  typeof value === 'string' ? value : Number.isFinite(value) ? String(value) : undefined
export const textOf = (value: unknown): string => readText(value) ?? ''

/** Reads a text that may be anything. Nothing where it is no JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The object that a text holds, or null. */
export function parseRecord(text: string): JsonRecord | null {
  const value = parseJson(text)
  return isRecord(value) ? value : null
}
