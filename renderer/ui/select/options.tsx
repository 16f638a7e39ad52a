import type { ReactNode } from 'react'
import '../overlay/overlay.css'

/** An entry of a select: a group when it has options, else a line when it says so, else a choice. */
export interface SelectOption {
  readonly value?: string
  readonly label?: ReactNode
  /** What the closed select shows in place of the label. */
  readonly triggerLabel?: ReactNode
  readonly description?: ReactNode
  readonly meta?: ReactNode
  readonly icon?: ReactNode
  readonly disabled?: boolean
  readonly title?: string
  readonly separator?: boolean
  readonly group?: ReactNode
  readonly options?: readonly SelectEntry[]
}

export type SelectEntry = SelectOption | false | null | undefined

export interface FlatOption {
  readonly value: string
  readonly label: ReactNode
}

export const flattenSelectOptions = (entries: readonly SelectEntry[]): readonly FlatOption[] =>
  entries.flatMap((entry) => {
    if (!entry) return []
    if (entry.options) return flattenSelectOptions(entry.options)
    if (entry.separator || entry.value === undefined) return []
    return [{ value: entry.value, label: entry.triggerLabel ?? entry.label }]
  })

/** A small line that says what a list is for; nothing when there is nothing to say. */
export const PopupLabel = ({ children }: { readonly children?: ReactNode }): ReactNode =>
  children === undefined || children === null || children === '' ? null : (
    <div className="popup-label">{children}</div>
  )
