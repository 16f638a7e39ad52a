import { Select as SelectBase } from '@base-ui/react/select'
import type { ReactNode } from 'react'
import { Icon } from '../icon/Icon'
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

export function renderSelectOptions(entries: readonly SelectEntry[]): ReactNode {
  return entries.map((entry, position) => {
    if (!entry) return null
    if (entry.options) {
      return (
        <SelectBase.Group key={`group-${position}`}>
          <SelectBase.GroupLabel className="popup-label">{entry.group}</SelectBase.GroupLabel>
          {renderSelectOptions(entry.options)}
        </SelectBase.Group>
      )
    }
    if (entry.separator) {
      return <SelectBase.Separator key={`line-${position}`} className="popup-line" />
    }
    return (
      <SelectBase.Item
        key={entry.value}
        value={entry.value}
        className="option"
        disabled={entry.disabled}
        title={entry.title}
      >
        {entry.icon}
        <span className="option-text">
          <SelectBase.ItemText>{entry.label}</SelectBase.ItemText>
          {entry.description && <span className="option-second">{entry.description}</span>}
        </span>
        {entry.meta !== undefined && <span className="option-hint">{entry.meta}</span>}
        <Icon of="check" size={12} className="option-check" />
      </SelectBase.Item>
    )
  })
}
