/*
 * Sorts a plain list of buttons into the places of an action bar; the primary mark only decides
 * the place and is not passed on.
 */
import type { ActionBarAction, ActionBarProps } from '../../../ui'

export interface CardButton {
  readonly label: string
  readonly onClick?: () => void
  readonly primary?: boolean
  readonly disabled?: boolean
  readonly busy?: boolean
}

export type CardActions = Pick<
  ActionBarProps,
  'primary' | 'secondary' | 'tertiary' | 'overflow' | 'leading'
>

const toAction = ({ label, onClick, disabled, busy }: CardButton): ActionBarAction => ({
  label,
  onClick,
  disabled,
  busy,
})

/** One button is the way on; of several the marked one is, the next stands beside it, others in a menu. */
export function toCardActions(buttons: readonly CardButton[]): CardActions | undefined {
  if (buttons.length === 0) return undefined
  // With several buttons and none marked there is no primary, and the first becomes secondary. Of
  // three with the second marked, that one is primary, the first secondary, and the third goes to
  // the menu.
  const primary = buttons.length === 1 ? buttons[0] : buttons.find((button) => button.primary)
  const [secondary, ...rest] = buttons.filter((button) => button !== primary)
  return {
    primary: primary && toAction(primary),
    secondary: secondary && toAction(secondary),
    overflow: rest.map(({ label, onClick, disabled, busy }) => ({
      label,
      onClick,
      disabled: disabled === true || busy === true,
    })),
  }
}
