import { Input, type InputProps } from '../../../../ui'

interface SettingsTextFieldProps extends Omit<InputProps, 'value' | 'onChange'> {
  readonly value: unknown
  readonly onChange: (text: string) => void
}

/** A plain text of the settings. What is missing shows as empty. */
export const SettingsTextField = ({ value, onChange, ...rest }: SettingsTextFieldProps) => (
  <Input
    value={typeof value === 'string' || typeof value === 'number' ? String(value) : ''}
    onChange={(text) => onChange(text)}
    {...rest}
  />
)
