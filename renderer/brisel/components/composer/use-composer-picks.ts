/*
 * Gives a composer its current picks and a function that changes them. Without a task id both come
 * from the stored picks for a new task, otherwise from the listed task, with defaults for what it
 * lacks.
 */
import { useMemo } from 'react'
import { useStore } from '../../../lib/store'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import type { ConnectionRef } from '../../lib/turn/types'
import { answeringPick } from '../../state/data/models'
import { settings } from '../../state/data/settings'
import { pickForTask } from '../../state/actions/tasks'
import { newTaskPicks, pickForNewTask, type NewTaskPicks } from '../../state/store/composer'
import { listedTasks } from '../../state/store/tasks'

/**
 * One shared array: a `[]` written as the default below would be new on each render, and the memo
 * would never hold.
 */
const NONE: readonly ConnectionRef[] = []

/** What the next message of a composer goes out with, and how to change that. */
export function useComposerPicks(
  taskId: string | undefined,
): readonly [NewTaskPicks, (change: Partial<NewTaskPicks>) => void] {
  const forNewTask = useStore(newTaskPicks)
  const known = useStore(settings)
  const task = useStore(listedTasks).find(({ id }) => id === taskId)
  const { model, reasoningEffort, disabledConnections = NONE, browserOff = false } = task ?? {}
  return useMemo(() => {
    if (taskId === undefined) {
      return [{ ...forNewTask, model: answeringPick(known, forNewTask.model) }, pickForNewTask]
    }
    // A task keeps the effort as `reasoningEffort`, so the key is renamed. A change without an
    // effort passes no such key on, rather than one that is undefined.
    const pick = ({ effort, ...rest }: Partial<NewTaskPicks>) =>
      pickForTask(taskId, effort === undefined ? rest : { ...rest, reasoningEffort: effort })
    const effort = reasoningEffort ?? ''
    const answering = answeringPick(known, model || MODEL_ROUTER_ID)
    return [{ model: answering, effort, disabledConnections, browserOff }, pick]
  }, [taskId, known, forNewTask, model, reasoningEffort, disabledConnections, browserOff])
}
