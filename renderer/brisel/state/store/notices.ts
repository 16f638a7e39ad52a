/** Short messages to the person from work that outlives the screens. */
import type { ComponentPropsWithoutRef, ReactNode } from 'react'
import { createStore } from '../../../lib/store'

/** A short message that comes and goes by itself. */
export interface Toast {
  /** To close it, or to replace it by another with the same. */
  readonly id?: string
  readonly title: ReactNode
  readonly description?: ReactNode
  readonly type?: 'success' | 'warning' | 'danger' | 'info'
  /** In milliseconds. 0: until the person closes it. */
  readonly timeout?: number
  readonly actionProps?: ComponentPropsWithoutRef<'button'>
}

interface Place {
  readonly add: (notice: Toast) => void
  readonly close: (id: string) => void
}
let place: Place | null = null
let waiting: readonly Toast[] = []

/** Whether there must be a place for them: the page draws it when nobody waits, or with the first. */
export const noticesWanted = createStore(false)

/** Says where they appear. */
export function connectNotices(to: Place): void {
  place = to
  for (const notice of waiting) place.add(notice)
  waiting = []
}

export function notify(notice: Toast): void {
  if (place) return place.add(notice)
  waiting = [...waiting, notice]
  noticesWanted.set(true)
}

/** @param id the one that the notice was given */
export function closeNotice(id: string): void {
  waiting = waiting.filter((notice) => notice.id !== id)
  place?.close(id)
}
