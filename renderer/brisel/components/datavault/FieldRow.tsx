/*
 * Draws one field of a form: its label, an optional skip button, the control and the messages
 * under it. FieldRow decides what is said about the field, and FieldControl picks the input by the
 * field's type. No value is kept here; it comes in through props, and changes go straight back out
 * through onChange and onSkip. A skipped field has no control at all, only a note in its place.
 */
import { type Ref, useId } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx, Input, Select, Spinner, Switch, Textarea } from '../../../ui'
import {
  type DataVaultField,
  type FieldValue,
  isShownMasked,
  shownOptions,
  VEKKO_VAULT_KEEP,
} from '../../lib/data-vault/form'
import './datavault.css'

export interface FieldRowProps {
  readonly field: DataVaultField
  readonly value: FieldValue
  readonly skipped: boolean
  readonly error?: string
  readonly canSkip: boolean
  readonly disabled: boolean
  readonly onChange: (value: FieldValue) => void
  readonly onSkip: (skipped: boolean) => void
}

/** One thing to fill in, or to leave to the agent. */
export function FieldRow(props: FieldRowProps) {
  const { field, skipped, onSkip } = props
  const t = useTexts('library')
  // Base for the ids that tie label, skip button, control and message together. It is unique per
  // row, so fields of the same name in two forms do not collide.
  const id = useId()
  const { label = field.name, required } = field
  // What the form found itself comes before the error that the spec carries, and only one of the
  // two is shown.
  const error = props.error ?? field.error
  // Help gives way to any error, warning or status, while those three may stand together.
  const hasMessage = Boolean(error || field.warning || field.status)
  return (
    <div className={cx('field vault-field', skipped && 'is-skipped')} data-field={field.name}>
      <div className="vault-field-line">
        <label className="field-label" id={`${id}-label`} htmlFor={id}>
          {label}
          {required && !skipped && <span className="field-required"> *</span>}
        </label>
        {props.canSkip && (
          <button
            type="button"
            id={`${id}-skip`}
            className="vault-skip"
            aria-labelledby={`${id}-skip ${id}-label`}
            onClick={() => onSkip(!skipped)}
          >
            {t(skipped ? 'dataVault.unskip' : 'dataVault.skip')}
          </button>
        )}
      </div>
      {skipped ? (
        <p className="field-help">{t('dataVault.skipped')}</p>
      ) : (
        <>
          <FieldControl {...props} id={id} messageId={`${id}-message`} invalid={Boolean(error)} />
          <div id={`${id}-message`}>
            {error && (
              // What the form found itself is read with the first such field, which has the focus by then.
              <div className="field-error" role={props.error ? undefined : 'alert'}>
                {error}
              </div>
            )}
            {field.warning && <div className="vault-warning">{field.warning}</div>}
            {field.status && (
              <div className="field-help" aria-live="polite">
                <Spinner /> {field.status}
              </div>
            )}
            {!hasMessage && field.help && <div className="field-help">{field.help}</div>}
          </div>
        </>
      )}
    </div>
  )
}

interface ControlProps extends FieldRowProps {
  readonly id: string
  readonly messageId: string
  readonly invalid: boolean
  readonly ref?: Ref<HTMLInputElement>
}

/**
 * Values such as keys and addresses must arrive exactly as typed, so the browser is told not to
 * capitalize, correct or spell-check them.
 */
const PLAIN = { autoCapitalize: 'off', autoCorrect: 'off', spellCheck: false } as const

function FieldControl({ field, value, onChange, ...props }: ControlProps) {
  const { id, messageId, invalid } = props
  // The stored secret stays, unless another is typed.
  const isKept = value === VEKKO_VAULT_KEEP
  // The marker for a kept secret never reaches the input. The box is empty with asterisks as
  // placeholder, and until something is typed the value outside remains the marker.
  const shown = isKept ? '' : String(value)
  // Shared by the text inputs. The switch and the select take only the id and the disabled state
  // from here. A locked field stays disabled even when the form is not busy.
  const common = {
    id,
    disabled: props.disabled || field._locked === true,
    required: field.required,
    'aria-describedby': messageId,
    'aria-invalid': invalid || undefined,
  }
  switch (field.type) {
    // Only a real true counts as on. An empty string, or the text "true", shows the switch as off.
    case 'boolean':
      return (
        <label className="vault-switch">
          <Switch
            id={id}
            disabled={common.disabled}
            checked={value === true}
            onCheckedChange={onChange}
          />
          {field.checkbox_label ?? field.label ?? field.name}
        </label>
      )
    // An optional field gets an empty choice in front, so that a selection can be taken back. A
    // required one offers just its own options.
    case 'select':
      return (
        <Select
          id={id}
          disabled={common.disabled}
          ariaLabel={field.label ?? field.name}
          value={shown}
          onValueChange={onChange}
          options={[...(field.required ? [] : [{ value: '', label: '—' }]), ...shownOptions(field)]}
        />
      )
    case 'textarea':
      return (
        <Textarea
          {...common}
          {...PLAIN}
          variant="mono"
          rows={4}
          placeholder={isKept ? '********' : field.placeholder}
          value={shown}
          onChange={onChange}
        />
      )
    case 'text':
    case 'password':
    case 'url':
    // A field without a type is treated as plain text.
    case undefined: {
      // Masking depends on the value as well as the field, so it is worked out on each render. A
      // masked input asks for a new password, which keeps browsers from filling in a saved one.
      const isMasked = isShownMasked(field, value)
      return (
        <Input
          {...common}
          {...PLAIN}
          type={isMasked ? 'password' : field.type === 'url' ? 'url' : 'text'}
          variant={isMasked ? 'mono' : undefined}
          autoComplete={isMasked ? 'new-password' : 'off'}
          placeholder={isKept ? '********' : field.placeholder}
          value={shown}
          onChange={onChange}
        />
      )
    }
  }
}
