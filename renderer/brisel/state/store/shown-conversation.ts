/** The task that the task screen shows, and what can be shown of it. */
import { endAll } from '../../../lib/end-all'
import { type Readable, useStore } from '../../../lib/store'
import type { TaskRecord } from '../../lib/turn/types'
import { workspace } from './frame'
import { selection, type Selection } from './selection'
import { conversationErrorId, tasks } from './tasks'
import { currentIdOf } from './work'

export type ShownConversation =
  | { readonly state: 'ready'; readonly task: TaskRecord }
  | { readonly state: 'loading' | 'error' }

function shownIn(
  all: readonly TaskRecord[],
  { route, activeTaskId }: Selection,
): TaskRecord | undefined {
  if (activeTaskId === null) return route === 'task' ? all[0] : undefined
  const id = currentIdOf(activeTaskId)
  return all.find((task) => task.id === id)
}

export const shownTask = (): TaskRecord | undefined => shownIn(tasks.get(), selection.get())

/** What the person has before them. The workspace for code hides it. */
export const taskInView = (): TaskRecord | undefined =>
  workspace.get() === 'brisel' && selection.get().route === 'task' ? shownTask() : undefined

const hasTalk = ({ messages, messagesStatus }: TaskRecord): boolean =>
  messages.length > 0 || messagesStatus === 'loaded'

/** Whether a task's talk is on the screen. It may still be on its way, or never come. */
export const isTalkInView: Readable<boolean> = {
  get() {
    const task = taskInView()
    return task !== undefined && hasTalk(task)
  },
  subscribe: (changed) =>
    endAll([tasks, selection, workspace].map(({ subscribe }) => subscribe(changed))),
}

/** Redraws with every frame of an answer: for the chat alone. */
export function useShownConversation(): ShownConversation {
  const selected = useStore(selection)
  const task = shownIn(useStore(tasks), selected)
  const failedId = useStore(conversationErrorId)
  if (task && hasTalk(task)) return { state: 'ready', task }
  return { state: failedId && failedId === selected.activeTaskId ? 'error' : 'loading' }
}
