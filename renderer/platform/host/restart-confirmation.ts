import type { UpdateApplyOptions, UpdateConfirmation } from '../../../shared/ipc-records'
import { needsRestartConfirmation } from '../../../shared/updates/restart-confirmation'

/** A restart that waits for the person's answer. */
export interface PendingConfirmation extends UpdateConfirmation {
  readonly resolve: (restart: boolean) => void
}

type Listener = (pending: PendingConfirmation | null) => void

let pending: PendingConfirmation | null = null
const listeners = new Set<Listener>()

function setPending(next: PendingConfirmation | null): void {
  pending = next
  for (const listener of listeners) listener(next)
}

/** For the dialog: called at once, and at every change. */
export function subscribeConfirmation(listener: Listener): () => void {
  listeners.add(listener)
  listener(pending)
  return () => listeners.delete(listener)
}

/** Asks the person. Without a dialog, or while another question is open, the answer is no. */
export function requestConfirmation(request: UpdateConfirmation): Promise<boolean> {
  if (listeners.size === 0 || pending) return Promise.resolve(false)
  return new Promise((answer) => {
    const asked: PendingConfirmation = {
      ...request,
      resolve(restart) {
        if (pending !== asked) return
        setPending(null)
        answer(restart)
      },
    }
    setPending(asked)
  })
}

export interface RestartOptions {
  /** Called once the person agreed, before tasks end. */
  readonly onProceed?: () => void
}

/** Whether it was done, or that the person would rather go on working. */
export type RestartOutcome = boolean | 'cancelled'

/** Runs what may end running tasks, and runs it for good only after the person agreed. */
export async function callWithConfirmation(
  call: (options: UpdateApplyOptions) => Promise<UpdateConfirmation | boolean>,
  { onProceed }: RestartOptions = {},
): Promise<RestartOutcome> {
  const answer = await call({})
  if (!needsRestartConfirmation(answer)) return Boolean(answer)
  if (!(await requestConfirmation(answer))) return 'cancelled'
  onProceed?.()
  const forced = await call({ force: true })
  return !needsRestartConfirmation(forced) && Boolean(forced)
}
