import type { Store } from '../../../lib/store'

/** How it stands with a list that is read again and again. */
export type ListStatus = 'loading' | 'ready' | 'failed'

export function lookAgain(status: Store<ListStatus>): void {
  if (status.get() === 'failed') status.set('loading')
}

/** What could be had once stays on the screen, whatever becomes of later looks. */
export function giveUp(status: Store<ListStatus>): false {
  if (status.get() !== 'ready') status.set('failed')
  return false
}
