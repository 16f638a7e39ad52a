import { Switch as SwitchBase } from '@base-ui/react/switch'
import { cx } from '../cx'
import './choices.css'

export interface SwitchProps extends Omit<
  SwitchBase.Root.Props,
  'onCheckedChange' | 'className' | 'children' | 'size'
> {
  readonly onCheckedChange?: (checked: boolean) => void
  readonly size?: 'sm' | 'md'
  readonly className?: string
}

/** Turns something on or off at once. What waits for a button is a checkbox. */
export function Switch({ onCheckedChange, size = 'md', className, ...rest }: SwitchProps) {
  return (
    <SwitchBase.Root
      className={cx('switch', size === 'sm' && 'sm', className)}
      onCheckedChange={(checked) => onCheckedChange?.(checked)}
      {...rest}
    >
      <SwitchBase.Thumb className="switch-thumb" />
    </SwitchBase.Root>
  )
}
