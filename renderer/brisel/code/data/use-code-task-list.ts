import { useEffect } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import { createStore, useStore } from '../../../lib/store'
import type { CodingSession } from '../../api/coding/records/session'
import { codeTasks, loadCodeTasks, putCodeTask } from './task-list'

const POLL_MS = 5000
/** Every so often the archived tasks are read, too. */
const FULL_EVERY = 6

interface TaskListStatus {
  /** No list has come yet. */
  readonly loading: boolean
  readonly error: string
}

const status = createStore<TaskListStatus>({ loading: true, error: '' })

/** Reads the tasks for somebody who waits for them. */
export async function retryCodeTasks(): Promise<void> {
  status.set({ loading: true, error: '' })
  try {
    await loadCodeTasks()
    status.set({ loading: false, error: '' })
  } catch (failure) {
    const error = messageOf(failure, sharedTranslator('code')('taskList.loadFailed'))
    status.set({ loading: false, error })
  }
}

function pollTasks(): () => void {
  let ticks = 0
  const look = async (onlyUnarchived: boolean) => {
    if (!isWindowVisible()) return
    try {
      await loadCodeTasks({ onlyUnarchived })
      status.set({ loading: false, error: '' })
    } catch {
      // The next look may find the server again.
    }
  }
  void retryCodeTasks()
  const timer = setInterval(() => {
    ticks = (ticks + 1) % FULL_EVERY
    void look(ticks !== 0)
  }, POLL_MS)
  const endWatch = onWindowVisibilityChange(() => void look(false))
  return () => {
    clearInterval(timer)
    endWatch()
  }
}

/** The tasks as they are known, for those who only show them. */
export const useCodeTasks = () => ({ tasks: useStore(codeTasks), ...useStore(status) })

/**
 * Keeps the list of tasks current while the workspace is in view.
 * @param current the task that is open, which is known better than the list
 */
export function useCodeTaskList(active: boolean, current: CodingSession | null) {
  useEffect(() => (active ? pollTasks() : undefined), [active])
  useEffect(() => {
    if (current) putCodeTask(current)
  }, [current])
  return useCodeTasks()
}
