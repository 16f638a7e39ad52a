/*
 * Puts a label, a control and one line of help or error together, and ties them by ids. FormField
 * settles the control's id and derives the message's id from it; the label points at the first,
 * and `wire` clones the control with both. Fieldset only groups controls under a legend and wires
 * nothing.
 */
import { cloneElement, isValidElement, type ReactElement, type ReactNode, useId } from 'react'
import { useTexts } from '../../lib/i18n'
import { cx } from '../cx'
import './fields.css'

export interface FormFieldProps {
  readonly label?: ReactNode
  readonly help?: ReactNode
  /** Takes the place of the help. */
  readonly error?: ReactNode
  readonly required?: boolean
  readonly optional?: boolean
  readonly heading?: boolean
  readonly htmlFor?: string
  readonly children?: ReactNode
  readonly className?: string
}

/**
 * What `wire` reads and sets on the control. A component used as the control has to pass these on
 * to its element, or the label and the message stay unconnected.
 */
interface ControlProps {
  readonly id?: string
  readonly required?: boolean
  readonly 'aria-describedby'?: string
  readonly 'aria-invalid'?: boolean | 'true' | 'false' | 'grammar' | 'spelling'
  readonly 'aria-required'?: boolean | 'true' | 'false'
}

/** Names its one control, and tells it about the line below it. */
export function FormField(props: FormFieldProps) {
  const { label, help, error, required = false, optional = false, children } = props
  const t = useTexts('shell')
  const ownId = useId()
  // Only a single element can be cloned. Text or several children are drawn as they stand, and the
  // label then needs an `htmlFor` that matches an id among them.
  const control = isValidElement<ControlProps>(children) ? children : undefined
  // With `htmlFor` 'mail' and a control whose id is 'x', both label and control end up with
  // 'mail', since `wire` overwrites the id.
  const id = props.htmlFor ?? control?.props.id ?? ownId
  // For the id 'mail' this is 'mail-message'. Error and help can share it because only one of them
  // is drawn; with neither, the control must not point at a line that is not there.
  const messageId = error || help ? `${id}-message` : undefined
  return (
    <div className={cx('field', props.className)}>
      {label && (
        <label className={cx('field-label', props.heading && 'heading')} htmlFor={id}>
          {label}
          {required && <span className="field-required"> *</span>}
          {optional && <span className="field-optional"> {t('ui.field.optional')}</span>}
        </label>
      )}
      {control ? wire(control, id, messageId, props) : children}
      {error ? (
        <div className="field-error" role="alert" id={messageId}>
          {error}
        </div>
      ) : (
        help && (
          <div className="field-help" id={messageId}>
            {help}
          </div>
        )
      )}
    </div>
  )
}

function wire(
  control: ReactElement<ControlProps>,
  id: string,
  messageId: string | undefined,
  { error, required }: FormFieldProps,
): ReactElement {
  // What the control says for itself is kept: its own description comes first, as in 'hint
  // mail-message', and its own `aria-invalid` stands while there is no error.
  const own = control.props
  return cloneElement(control, {
    id,
    'aria-describedby': cx(own['aria-describedby'], messageId),
    'aria-invalid': error ? true : own['aria-invalid'],
    required: required || own.required,
    'aria-required': required ? true : own['aria-required'],
  })
}

export interface FieldsetProps {
  readonly legend?: ReactNode
  readonly children?: ReactNode
}

export function Fieldset({ legend, children }: FieldsetProps) {
  return (
    <fieldset className="field">
      {legend && <legend className="field-label heading">{legend}</legend>}
      {children}
    </fieldset>
  )
}
