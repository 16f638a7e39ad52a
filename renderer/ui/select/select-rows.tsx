/*
 * Turns a tree of select entries into the rows of an open list, calling itself for the entries of
 * each group. Groups and lines have no value to go by, so their position among their siblings is
 * their key.
 */
import { Select as SelectBase } from '@base-ui/react/select'
import type { ReactNode } from 'react'
import { Icon } from '../icon/Icon'
import type { SelectEntry } from './options'

export function renderSelectOptions(entries: readonly SelectEntry[]): ReactNode {
  return entries.map((entry, position) => {
    if (!entry) return null
    // Options are looked at before the separator, the same order as in flattenSelectOptions, so
    // that the list and the flat reading agree on what an entry is.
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
    // The value is the key as well, so it must differ from those of its siblings.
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
          {/* In a block of its own, a long label would end without a sign of it. */}
          <SelectBase.ItemText render={<span />}>{entry.label}</SelectBase.ItemText>
          {entry.description && <span className="option-second">{entry.description}</span>}
        </span>
        {entry.meta !== undefined && <span className="option-hint">{entry.meta}</span>}
        <Icon of="check" size={12} className="option-check" />
      </SelectBase.Item>
    )
  })
}
