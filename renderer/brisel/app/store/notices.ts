/** Short messages to the person from work that outlives the screens. */
export interface Notice {
  readonly type?: 'success' | 'warning' | 'danger' | 'info'
  readonly title: string
  readonly description?: string
  /** In milliseconds. 0: until the person closes it. */
  readonly timeout?: number
}

let show: (notice: Notice) => void = () => undefined

/** The page's frame says where they appear. */
export function connectNotices(add: (notice: Notice) => void): void {
  show = add
}

export const notify = (notice: Notice): void => show(notice)
