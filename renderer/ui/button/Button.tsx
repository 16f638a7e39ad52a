import { Button as ButtonBase } from '@base-ui/react/button'
import type { ComponentPropsWithRef } from 'react'
import { cx } from '../cx'
import './button.css'

export type ButtonVariant = 'default' | 'primary' | 'subtle' | 'tinted' | 'danger' | 'danger-solid'
export type ButtonSize = 'xxs' | 'xs' | 'sm' | 'md' | 'lg' | 'xl'

export interface ButtonProps extends ComponentPropsWithRef<'button'> {
  readonly variant?: ButtonVariant
  readonly size?: ButtonSize
  /** A square that holds only an icon; its name goes into `aria-label`. */
  readonly icon?: boolean
  readonly block?: boolean
  /** Work that this button started goes on: it keeps its full colour and takes no press. */
  readonly busy?: boolean
  readonly focusableWhenDisabled?: boolean
}

export function Button({
  variant = 'default',
  size = 'md',
  icon = false,
  block = false,
  busy = false,
  disabled = false,
  // Whoever pressed it by a key is still there when the work is done.
  focusableWhenDisabled = busy,
  type = 'button',
  className,
  ...rest
}: ButtonProps) {
  return (
    <ButtonBase
      type={type}
      disabled={disabled || busy}
      focusableWhenDisabled={focusableWhenDisabled}
      aria-busy={busy || undefined}
      className={cx(
        'btn',
        variant !== 'default' && variant,
        size !== 'md' && size,
        icon && 'icon',
        block && 'block',
        busy && 'is-busy',
        className,
      )}
      {...rest}
    />
  )
}
