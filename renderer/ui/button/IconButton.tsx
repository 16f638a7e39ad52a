import type { ReactNode } from 'react'
import { Icon, type IconProps } from '../icon/Icon'
import { Tooltip, type TooltipProps } from '../tooltip/Tooltip'
import { Button, type ButtonProps, type ButtonSize } from './Button'

export interface IconButtonProps extends Omit<
  ButtonProps,
  'icon' | 'block' | 'children' | 'aria-label' | 'title'
> {
  readonly of: IconProps['of']
  /** What it does, for those who hear the page; also the tooltip, unless one is given. */
  readonly label: string
  readonly tooltip?: ReactNode
  readonly tooltipSide?: TooltipProps['side']
  readonly iconSize?: number
}

const ICON_SIZES: Readonly<Record<ButtonSize, number>> = {
  xxs: 12,
  xs: 14,
  sm: 14,
  md: 16,
  lg: 16,
  xl: 20,
}

/** A button of a toolbar: an icon alone, with a name and a tooltip. */
export function IconButton({
  of,
  label,
  tooltip = label,
  tooltipSide = 'bottom',
  variant = 'subtle',
  size = 'md',
  iconSize = ICON_SIZES[size],
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip content={tooltip} side={tooltipSide}>
      <Button variant={variant} size={size} icon aria-label={label} {...rest}>
        <Icon of={of} size={iconSize} />
      </Button>
    </Tooltip>
  )
}
