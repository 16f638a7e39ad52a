import { parseJson } from '../../../shared/json'

const STORAGE_KEY = 'brisel.browserOffTasks'
const MOST_REMEMBERED = 500

function readIds(): readonly string[] {
  try {
    const stored = parseJson(localStorage.getItem(STORAGE_KEY) ?? '')
    return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
  } catch {
    return []
  }
}

/** Whether the person switched the browser off in a task. */
export const isBrowserOff = (conversationId: string): boolean =>
  conversationId !== '' && readIds().includes(conversationId)

export function setBrowserOff(conversationId: string, off: boolean): void {
  if (!conversationId || conversationId.startsWith('tmp-')) return
  const others = readIds().filter((id) => id !== conversationId)
  const ids = off ? [...others, conversationId] : others
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(ids.slice(-MOST_REMEMBERED)))
  } catch {
    // A full or forbidden storage costs only the memory of this choice.
  }
}
