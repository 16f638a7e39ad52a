import { useEffect } from 'react'
import { lookAgain } from '../../../../lib/page/look-again'
import type { CodingSession } from '../../../api/coding/records/session'
import { codeTasks, loadCodeTasks } from '../../data/task-list'
import { tellDeliveryError } from './delivery-errors'
import { isAutomated } from './next-action'
import { DeliveryRunner } from './runner'

const PASS_MS = 60_000

/** What makes it worth looking at the tasks again. */
const summaryOf = (tasks: readonly CodingSession[]): string =>
  JSON.stringify(
    tasks.map((task) => [
      task.id,
      task.status,
      task.archived,
      task.delivery_policy,
      task.deliveries.length,
    ]),
  )

/** Follows the tasks until the returned function is called. */
function watchDeliveries(): () => void {
  const runner = new DeliveryRunner({
    all: codeTasks.get,
    reload: loadCodeTasks,
    tell: tellDeliveryError,
  })
  let summary = ''
  let soon: ReturnType<typeof setTimeout> | undefined
  const onTasks = () => {
    const next = summaryOf(codeTasks.get())
    if (next === summary) return
    summary = next
    clearTimeout(soon)
    soon = setTimeout(() => void runner.pass(), 0)
  }
  const onTime = async () => {
    // Nobody follows the tasks while the person is in another workspace.
    if (codeTasks.get().some(hasPolicy)) await loadCodeTasks().catch(() => undefined)
    await runner.pass()
  }
  onTasks()
  const endTasks = codeTasks.subscribe(onTasks)
  const endTime = lookAgain(onTime, PASS_MS)
  return () => {
    runner.end()
    clearTimeout(soon)
    endTasks()
    endTime()
  }
}

/** The agent may still be at work: what it leaves behind is looked at once it has ended. */
const hasPolicy = (task: CodingSession): boolean => isAutomated({ ...task, status: 'completed' })

/** Shows nothing. It works for as long as the workspace is there. */
export function DeliveryAutomation() {
  useEffect(watchDeliveries, [])
  return null
}
