import { apiRecord, refusalStatus, SHORT_REQUEST_TIMEOUT_MS, withQuery } from './core'

/** By what a page shows, a mark that is another one after each change of it. */
export type ChangeMarks = ReadonlyMap<string, unknown>

/** @returns null when they can't be had now, and 'unsupported' from servers that know of none */
export async function fetchChangeMarks(
  task: string | undefined,
): Promise<ChangeMarks | 'unsupported' | null> {
  try {
    const timeoutMs = SHORT_REQUEST_TIMEOUT_MS
    return new Map(Object.entries(await apiRecord(withQuery('/changes', { task }), { timeoutMs })))
  } catch (error) {
    return refusalStatus(error) === 404 ? 'unsupported' : null
  }
}
