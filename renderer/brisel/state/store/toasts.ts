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
  readonly add: (toast: Toast) => void
  readonly close: (id: string) => void
}
let place: Place | null = null
let waiting: readonly Toast[] = []

/** Whether there must be a place for them: the page draws it when nobody waits, or with the first. */
export const toastsWanted = createStore(false)

/** Says where they appear. */
export function connectToasts(to: Place): void {
  place = to
  for (const toast of waiting) place.add(toast)
  waiting = []
}

export function notify(toast: Toast): void {
  if (place) return place.add(toast)
  waiting = [...waiting, toast]
  toastsWanted.set(true)
}

/** @param id the one that the toast was given */
export function closeToast(id: string): void {
  waiting = waiting.filter((toast) => toast.id !== id)
  place?.close(id)
}
