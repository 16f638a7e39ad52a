import { createStore } from '../../../../lib/store'

/** Why tasks do not get on by themselves, by their ids. */
export const deliveryErrors = createStore<Readonly<Record<string, string>>>({})

/** @param error empty where nothing is in the way any more */
export function tellDeliveryError(taskId: string, error: string): void {
  const errors = deliveryErrors.get()
  if ((errors[taskId] ?? '') !== error) deliveryErrors.set({ ...errors, [taskId]: error })
}
