import type { ComponentPropsWithRef } from 'react'
import { cx, Icon, type IconProps } from '../../../ui'
import './items.css'

interface ItemButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'title' | 'children'> {
  readonly of: IconProps['of']
  readonly label: string
  /** In place of the label, where that names the item too. */
  readonly tooltip?: string
  readonly iconSize?: number
}

/** A small button of an item. Lists have hundreds of them: it is a bare one, with a plain tooltip. */
export const ItemButton = ({
  of,
  label,
  tooltip = label,
  iconSize = 14,
  className,
  ...rest
}: ItemButtonProps) => (
  <button
    type="button"
    className={cx('btn subtle xs icon on-hover', className)}
    aria-label={label}
    title={tooltip}
    {...rest}
  >
    <Icon of={of} size={iconSize} />
  </button>
)
