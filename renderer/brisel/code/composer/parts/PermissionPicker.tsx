import { useTexts } from '../../../../lib/i18n'
import { Select } from '../../../../ui'
import { isPermissionLevel, permissionOptions, type PermissionLevel } from './permissions'

interface PermissionPickerProps {
  readonly value: string
  readonly onChange: (level: PermissionLevel) => void
  readonly disabled?: boolean
  readonly disabledReason?: string
}

export function PermissionPicker(props: PermissionPickerProps) {
  const { value, onChange, disabled = false, disabledReason } = props
  const t = useTexts('code')
  const options = permissionOptions(value, t)
  const chosen = options.find((option) => option.value === value)
  return (
    <Select
      variant="quiet"
      ariaLabel={t('permissions.ariaLabel')}
      menuLabel={t('permissions.menuLabel')}
      menuMinWidth={320}
      title={disabled && disabledReason ? disabledReason : chosen?.description}
      disabled={disabled}
      value={value}
      options={options}
      onValueChange={(next) => {
        if (isPermissionLevel(next)) onChange(next)
      }}
    />
  )
}
