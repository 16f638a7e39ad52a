/*
 * Renders a single-line input and a textarea as controlled fields whose text belongs to the owner.
 * Both turn a null or undefined value into an empty string, so React sees a controlled field from
 * the first render on, and both hand the owner the new text ahead of the event. Key presses go
 * through ownKeysOnly, which withholds those of an input method from the caller's handler and from
 * surrounding elements.
 */
import type { ChangeEvent, ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from '../cx'
import { ownKeysOnly } from './composing'
import './fields.css'

export interface InputProps extends Omit<
  ComponentPropsWithRef<'input'>,
  'value' | 'onChange' | 'size' | 'defaultValue'
> {
  readonly value?: string | null
  readonly onChange?: (text: string, event: ChangeEvent<HTMLInputElement>) => void
  readonly variant?: 'mono'
  readonly size?: 'sm'
  readonly leading?: ReactNode
  readonly trailing?: ReactNode
  readonly wrapperClassName?: string
}

export function Input({
  value,
  onChange,
  variant,
  size,
  leading,
  trailing,
  className,
  wrapperClassName,
  onKeyDown,
  ...rest
}: InputProps) {
  const field = (
    <input
      type="text"
      className={cx('field-input', variant, size, className)}
      value={value ?? ''}
      onChange={(event) => onChange?.(event.target.value, event)}
      onKeyDown={ownKeysOnly(onKeyDown)}
      {...rest}
    />
  )
  // Without an addon there is no wrapper, so wrapperClassName has no effect then. In both cases
  // className and the remaining props land on the input itself, and a type among them replaces the
  // default "text".
  if (!leading && !trailing) return field
  return (
    <div className={cx('field-group', size, wrapperClassName)}>
      {leading && <span className="field-group__addon">{leading}</span>}
      {field}
      {trailing && <span className="field-group__addon">{trailing}</span>}
    </div>
  )
}

export interface TextareaProps extends Omit<
  ComponentPropsWithRef<'textarea'>,
  'value' | 'onChange' | 'defaultValue'
> {
  readonly value?: string | null
  readonly onChange?: (text: string, event: ChangeEvent<HTMLTextAreaElement>) => void
  readonly variant?: 'mono'
}

export function Textarea({
  value,
  onChange,
  variant,
  className,
  onKeyDown,
  ...rest
}: TextareaProps) {
  return (
    <textarea
      className={cx('field-textarea', variant, className)}
      value={value ?? ''}
      onChange={(event) => onChange?.(event.target.value, event)}
      onKeyDown={ownKeysOnly(onKeyDown)}
      {...rest}
    />
  )
}
