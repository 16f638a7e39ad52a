/** What the agent does for somebody on a call, until they have heard of it. */
import { currentIdOf } from '../store/work'

export interface CallWorkItem {
  readonly request: string
  /** Null until its task is known. */
  taskId: string | null
  readonly done: Promise<void>
  /** Answers whether it was open until now. */
  readonly settle: () => boolean
}

export function createCallWorkTracker() {
  const items = new Set<CallWorkItem>()
  return {
    add(request: string, taskId: string | null): CallWorkItem {
      let isDone = () => {}
      const done = new Promise<void>((resolve) => {
        isDone = resolve
      })
      const item: CallWorkItem = {
        request,
        taskId,
        done,
        settle() {
          isDone()
          return items.delete(item)
        },
      }
      items.add(item)
      return item
    },
    all: (): readonly CallWorkItem[] => [...items],
    last: (): CallWorkItem | undefined => [...items].at(-1),
    isBusy: (): boolean => items.size > 0,
    /** In the order in which it was asked for. */
    inTask: (id: string): readonly CallWorkItem[] =>
      [...items].filter(({ taskId }) => taskId !== null && currentIdOf(taskId) === currentIdOf(id)),
    clear(): void {
      for (const item of items) item.settle()
    },
  }
}
export type CallWorkTracker = ReturnType<typeof createCallWorkTracker>
