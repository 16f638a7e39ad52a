/**
 * Tells that a turn is over, so that the next queued message can be sent. Turns end in many places,
 * and none of them should have to know how a message is sent.
 */
type Listener = (taskId: string | null) => void

let listener: Listener = () => undefined

/** Gives back how to end it. */
export function onTaskFree(run: Listener): () => void {
  listener = run
  return () => {
    listener = () => undefined
  }
}

/** @param taskId the task whose messages come first */
export const taskFree = (taskId: string | null = null): void => listener(taskId)
