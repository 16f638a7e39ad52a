/*
 * Remembers in storage the tasks whose browser is off, reading the list anew on each call, so
 * there is no copy to keep in step.
 */
import { textsOf } from '../../../shared/json'
import { readStoredJson, writeStored } from '../../lib/storage'
import { isTemporaryId } from '../../lib/temporary-id'

const STORAGE_KEY = 'brisel.browserOffTasks'
const MOST_REMEMBERED = 500

const readIds = (): readonly string[] => textsOf(readStoredJson(STORAGE_KEY))

/** Whether the person switched the browser off in a task. */
export const isBrowserOff = (conversationId: string): boolean =>
  conversationId !== '' && readIds().includes(conversationId)

export function setBrowserOff(conversationId: string, off: boolean): void {
  if (!conversationId || isTemporaryId(conversationId)) return
  // Taking the id out first prevents duplicates and moves it to the end, so the cut to 500 drops
  // those set longest ago.
  const others = readIds().filter((id) => id !== conversationId)
  const ids = off ? [...others, conversationId] : others
  writeStored(STORAGE_KEY, JSON.stringify(ids.slice(-MOST_REMEMBERED)))
}
