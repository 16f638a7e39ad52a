/*
 * Lays out a short row of action buttons and folds further entries into a menu behind an icon
 * button. Each action is plain data that becomes a button with its tooltip, while the bar picks
 * the variant from the action's place, its tone and its neighbours. The bar keeps no state:
 * pressing, being busy and being expanded all belong to the caller.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { useTexts } from '../../lib/i18n'
import { Button, type ButtonProps, type ButtonVariant } from '../button/Button'
import { formatShortcut, Kbd } from '../button/Kbd'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import { Tooltip } from '../tooltip/Tooltip'
import { isItem, type MenuEntry } from './items'
import { Menu, type MenuProps } from './Menu'
import './action-bar.css'

export interface ActionBarAction {
  readonly label?: ReactNode
  readonly icon?: ReactNode
  readonly onClick?: ButtonProps['onClick']
  readonly disabled?: boolean
  readonly busy?: boolean
  /** Key names joined by "+", as in "Meta+Enter". */
  readonly shortcut?: string
  /**
   * Left undefined for an action that opens nothing: React then writes no attribute, whereas false
   * is written out as collapsed.
   */
  readonly expanded?: boolean
  readonly type?: ButtonProps['type']
  readonly tooltip?: ReactNode
  readonly tone?: 'danger'
}

type BarSize = 'xs' | 'sm' | 'md'

export interface ActionButtonProps {
  readonly action: ActionBarAction
  readonly variant?: ButtonVariant
  readonly size?: BarSize
}

/**
 * Gives the words, the key or both, whichever exist. With neither the result is undefined, and an
 * empty shortcut counts as none.
 */
function tipOf({ tooltip, shortcut }: ActionBarAction): ReactNode {
  if (!shortcut) return tooltip
  const key = <Kbd>{formatShortcut(shortcut)}</Kbd>
  if (!tooltip) return key
  return (
    <span className="tooltip-with-key">
      {tooltip}
      {key}
    </span>
  )
}

export function ActionButton({ action, variant, size = 'sm' }: ActionButtonProps) {
  return (
    <Tooltip content={tipOf(action)} side="top">
      <Button
        variant={variant}
        size={size}
        type={action.type}
        disabled={action.disabled}
        busy={action.busy}
        aria-expanded={action.expanded}
        aria-keyshortcuts={action.shortcut}
        onClick={action.onClick}
      >
        {action.icon}
        {action.label}
      </Button>
    </Tooltip>
  )
}

export interface ActionBarProps extends ComponentPropsWithRef<'div'> {
  readonly primary?: ActionBarAction
  readonly secondary?: ActionBarAction
  readonly tertiary?: ActionBarAction
  /**
   * May hold conditions, as in a menu's own list.
   */
  readonly overflow?: readonly MenuEntry[]
  readonly leading?: ReactNode
  readonly size?: BarSize
  readonly align?: 'start' | 'end'
  readonly menuSide?: MenuProps['side']
  readonly overflowLabel?: string
}

/**
 * Danger changes the look alone: solid red in the primary place, the lighter red in the other two.
 */
const isDanger = (action: ActionBarAction) => action.tone === 'danger'

/** Up to three buttons, the weightiest last, and a menu for the rest. */
export function ActionBar({
  primary,
  secondary,
  tertiary,
  overflow = [],
  leading,
  size = 'sm',
  align = 'end',
  menuSide = 'bottom',
  overflowLabel,
  className,
  ...rest
}: ActionBarProps) {
  // Stands before the early return because React needs the same hooks in the same order at each
  // render.
  const t = useTexts('shell')
  // Filtered before it is counted, so that a list such as [null, false] leaves neither a menu
  // button nor an empty bar.
  const more = overflow.filter(isItem)
  if (!primary && !secondary && !tertiary && !leading && more.length === 0) return null
  const moreLabel = overflowLabel ?? t('ui.actionBar.moreActions')
  // The secondary action steps up only when something quieter stands beside it. With a tertiary
  // the bar reads subtle, default, primary; without one the secondary itself is subtle.
  const quiet = tertiary ? 'default' : 'subtle'
  return (
    <div className={cx('action-bar', className)} data-size={size} data-align={align} {...rest}>
      {leading && <div className="grow">{leading}</div>}
      {tertiary && (
        <ActionButton
          action={tertiary}
          variant={isDanger(tertiary) ? 'danger' : 'subtle'}
          size={size}
        />
      )}
      {secondary && (
        <ActionButton
          action={secondary}
          variant={isDanger(secondary) ? 'danger' : quiet}
          size={size}
        />
      )}
      {primary && (
        <ActionButton
          action={primary}
          variant={isDanger(primary) ? 'danger-solid' : 'primary'}
          size={size}
        />
      )}
      {more.length > 0 && (
        <Menu
          items={more}
          side={menuSide}
          align="end"
          ariaLabel={moreLabel}
          trigger={
            <Button variant="subtle" size={size} icon aria-label={moreLabel}>
              <Icon of="more" size={size === 'xs' ? 12 : 14} />
            </Button>
          }
        />
      )}
    </div>
  )
}
