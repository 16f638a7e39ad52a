/*
 * Draws a text input with a button that empties it; the parent holds the text, and the button is
 * disabled while there is none.
 */
import { useTexts } from '../../../../lib/i18n'
import { IconButton, Input, type InputProps } from '../../../../ui'
import { focusField } from './focus-field'
import './providers.css'

/**
 * The omitted props are set by the component itself. The others pass through and may replace the
 * wrapper class, as they are spread after it.
 */
interface ClearableTextFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'trailing'> {
  readonly value: string
  readonly onChange: (text: string) => void
}

export function ClearableTextField({ value, onChange, ...rest }: ClearableTextFieldProps) {
  const t = useTexts('settings')
  return (
    <Input
      wrapperClassName="secret"
      value={value}
      onChange={(text) => onChange(text)}
      {...rest}
      trailing={
        <IconButton
          of="close"
          size="xs"
          label={t('fields.clearAriaLabel')}
          tooltip={t('fields.clearTooltip')}
          disabled={value === ''}
          onClick={({ currentTarget }) => {
            // The parent hears of the empty text first, then focusField gets the button, which is
            // about to become disabled.
            onChange('')
            focusField(currentTarget)
          }}
        />
      }
    />
  )
}
