/*
 * Reads all tasks, cancels those still at work side by side, and writes the outcome to the shared
 * list. If the read fails, the held list serves instead, and the warning says so rather than
 * counting failures.
 */
import { sharedTranslator } from '../../../lib/i18n'
import { codingApi } from '../../api/coding/client'
import type { CodingSession } from '../../api/coding/records/session'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { notify } from '../../state/store/toasts'
import { codeTasks } from './task-list'

const AT_WORK = new Set<unknown>([
  'queued',
  'preparing',
  'running',
  'awaiting_approval',
  'recovering',
])

/**
 * Either field is enough: a task whose status is at rest is still cancelled while its run is, say,
 * 'recovering'.
 */
const goesOn = ({ status, run_status: run }: CodingSession): boolean =>
  isCodeTaskActive(status) || AT_WORK.has(run)

/** Stops all that agents do on code. Whoever asked for it no longer sees it: what goes on must be told. */
export async function stopCodeTasks(): Promise<void> {
  const told = await codingApi.sessions(true).catch(() => null)
  const tasks = told ?? codeTasks.get()
  const stopped = await Promise.all(
    tasks.filter(goesOn).map(({ id }) => codingApi.cancel(id).catch(() => null)),
  )
  // A failed cancel gives null, so that task keeps its former state here.
  codeTasks.set(tasks.map((task) => stopped.find((one) => one?.id === task.id) ?? task))
  const t = sharedTranslator('app')
  const count = stopped.filter((task) => task === null).length
  if (!told) notify({ type: 'warning', title: t('codeMode.stopUnchecked') })
  else if (count > 0) notify({ type: 'warning', title: t('codeMode.stopFailed', { count }) })
}
