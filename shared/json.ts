export type JsonRecord = Readonly<Record<string, unknown>>

/** Whether a value from outside is an object with names, not a list. */
export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Whether a value from outside is a text with something in it. */
export const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''
export const textOrNull = (value: unknown): string | null => (isText(value) ? value : null)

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
