import { Toolbar } from '@base-ui/react/toolbar'
import { Icon, Tooltip, type IconName } from '../../../ui'
import './common.css'

export interface ArtifactMode<Value extends string> {
  readonly value: Value
  readonly icon: IconName
  readonly label: string
  readonly hint: string
}

interface ArtifactModeSwitchProps<Value extends string> {
  readonly ariaLabel: string
  readonly value: Value
  readonly options: readonly ArtifactMode<Value>[]
  readonly onChange: (value: Value) => void
}

/** Floats above what it changes: what a press on the artifact does. */
export function ArtifactModeSwitch<Value extends string>(props: ArtifactModeSwitchProps<Value>) {
  const { ariaLabel, value, options, onChange } = props
  return (
    <Toolbar.Root className="artifact-mode-switch" aria-label={ariaLabel}>
      {options.map((option) => (
        <Tooltip key={option.value} content={option.hint} side="top">
          <Toolbar.Button
            className="artifact-mode-switch-button"
            aria-pressed={option.value === value}
            onClick={() => {
              if (option.value !== value) onChange(option.value)
            }}
          >
            <Icon of={option.icon} size={14} />
            {option.label}
          </Toolbar.Button>
        </Tooltip>
      ))}
    </Toolbar.Root>
  )
}
