/*
 * Wraps Base UI's radio group and radio for choices whose values are strings. The group holds the
 * selection and reports a change as the bare value; each radio inside it draws its own dot and
 * optional text, in the order that `indicator` asks for.
 */
import { Radio as RadioBase } from '@base-ui/react/radio'
import { RadioGroup as RadioGroupBase } from '@base-ui/react/radio-group'
import type { ReactNode } from 'react'
import { cx } from '../cx'
import './choices.css'

export interface RadioGroupProps extends Omit<
  RadioGroupBase.Props<string>,
  'onValueChange' | 'className'
> {
  readonly onValueChange?: (value: string) => void
  readonly className?: string
}

export function RadioGroup({ onValueChange, className, ...rest }: RadioGroupProps) {
  return (
    <RadioGroupBase<string>
      className={cx('radio-group', className)}
      onValueChange={(value) => onValueChange?.(value)}
      {...rest}
    />
  )
}

export interface RadioProps extends Omit<
  RadioBase.Root.Props<string>,
  'className' | 'children' | 'size'
> {
  /**
   * Identifies the choice within its group, and is what the group's `onValueChange` reports.
   */
  readonly value: string
  readonly size?: 'sm' | 'md'
  /** A card is a whole row to press, for choices with a title and a hint. */
  readonly variant?: 'plain' | 'card'
  readonly indicator?: 'start' | 'end'
  readonly className?: string
  readonly children?: ReactNode
}

export function Radio({
  size = 'md',
  variant = 'plain',
  indicator = 'start',
  className,
  children,
  ...rest
}: RadioProps) {
  const dot = <span className="radio-dot" aria-hidden="true" />
  // Compared with undefined alone: null children still make an empty text span, and the radio is
  // then not marked "is-bare".
  const text = children !== undefined && <span className="radio-text">{children}</span>
  // The dot is hidden from assistive technology because the root already carries the role and the
  // checked state.
  return (
    <RadioBase.Root<string>
      className={cx(
        'radio',
        size === 'sm' && 'sm',
        variant === 'card' && 'card-choice',
        !text && 'is-bare',
        className,
      )}
      data-indicator={indicator}
      {...rest}
    >
      {indicator === 'end' ? text : dot}
      {indicator === 'end' ? dot : text}
    </RadioBase.Root>
  )
}
