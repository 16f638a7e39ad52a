import { sha256 } from '../digest'

/** The id under which a task's browser is opened. The agent derives the same one. */
export async function taskBrowserSessionId(taskId: string): Promise<string> {
  return `t-${(await sha256(`:${taskId}`)).slice(0, 24)}`
}

const OFF_TASK_KEY = 'brisel.offTaskBrowserId'

/** The id of the browser that is opened outside any task: the same one after a restart. */
export function offTaskBrowserId(
  makeId: () => string,
  account: string | null = null,
  storage: Pick<Storage, 'getItem' | 'setItem'> = localStorage,
): string {
  const key = account ? `${OFF_TASK_KEY}:${encodeURIComponent(account)}` : OFF_TASK_KEY
  try {
    const stored = storage.getItem(key)
    if (stored && /^[A-Za-z0-9_-]{8,128}$/.test(stored)) return stored
  } catch {
    // Without storage each start has a browser of its own.
  }
  const id = makeId()
  try {
    storage.setItem(key, id)
  } catch {
    // As above.
  }
  return id
}
