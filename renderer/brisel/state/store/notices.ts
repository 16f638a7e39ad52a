/** Short messages to the person from work that outlives the screens. */
import type { ComponentPropsWithoutRef, ReactNode } from 'react'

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
let place: Place = { add: () => undefined, close: () => undefined }

/** The page's frame says where they appear. */
export function connectNotices(to: Place): void {
  place = to
}

export const notify = (notice: Toast): void => place.add(notice)
/** @param id the one that the notice was given */
export const closeNotice = (id: string): void => place.close(id)
