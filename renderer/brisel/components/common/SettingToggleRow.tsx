/*
 * Draws a labelled switch with an optional hint below it. It keeps no state of its own: the switch
 * shows the checked value it is given and passes changes to onChange.
 */
import { useId } from 'react'
import { Switch } from '../../../ui'
import './common.css'

interface SettingToggleRowProps {
  readonly label: string
  readonly hint?: string
  readonly checked: boolean
  readonly disabled?: boolean
  readonly onChange: (checked: boolean) => void
}

/** A setting that acts at once, with a line that says what it does. */
export function SettingToggleRow(props: SettingToggleRowProps) {
  const { label, hint, checked, disabled, onChange } = props
  // Unique to each row, so several rows on a page don't describe their switches with each other's
  // hints.
  const hintId = useId()
  return (
    <div className="setting-toggle">
      <div className="setting-toggle-line">
        <span>{label}</span>
        <Switch
          aria-label={label}
          aria-describedby={hint ? hintId : undefined}
          checked={checked}
          disabled={disabled}
          onCheckedChange={onChange}
        />
      </div>
      {hint && <p id={hintId}>{hint}</p>}
    </div>
  )
}
