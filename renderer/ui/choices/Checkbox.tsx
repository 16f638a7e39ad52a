/*
 * Wraps the Base UI checkbox with the app's classes and icon, and narrows its change callback to
 * the new state alone.
 */
import { Checkbox as CheckboxBase } from '@base-ui/react/checkbox'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import './choices.css'

export interface CheckboxProps extends Omit<
  CheckboxBase.Root.Props,
  'onCheckedChange' | 'className' | 'children' | 'size'
> {
  readonly onCheckedChange?: (checked: boolean) => void
  readonly size?: 'sm'
  readonly className?: string
}

export function Checkbox({
  indeterminate = false,
  onCheckedChange,
  size,
  className,
  ...rest
}: CheckboxProps) {
  // `rest` is spread last, so a prop passed there wins over those above it. `indeterminate` sets
  // both the state and the icon, which keeps the two in step.
  return (
    <CheckboxBase.Root
      className={cx('checkbox', size, className)}
      indeterminate={indeterminate}
      onCheckedChange={(checked) => onCheckedChange?.(checked)}
      {...rest}
    >
      <Icon of={indeterminate ? 'minus' : 'check'} size={12} />
    </CheckboxBase.Root>
  )
}
