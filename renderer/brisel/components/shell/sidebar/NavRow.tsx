/*
 * Draws one link row of the sidebar as a button with an icon, a label that may be cut short, and
 * an optional count.
 */
import type { Ref } from 'react'
import { Icon, type IconName } from '../../../../ui'
import './sidebar.css'

interface NavRowProps {
  readonly icon: IconName
  readonly label: string
  readonly active?: boolean
  /**
   * Zero, null and undefined all leave the badge out. The count is not part of the button's
   * accessible name, which is the label alone.
   */
  readonly badge?: number | null
  readonly onClick: () => void
  readonly ref?: Ref<HTMLButtonElement>
}

export function NavRow({ icon, label, active = false, badge, onClick, ref }: NavRowProps) {
  return (
    <button
      ref={ref}
      type="button"
      className="nav-row"
      aria-label={label}
      aria-current={active ? 'page' : undefined}
      onClick={onClick}
    >
      <Icon of={icon} />
      <span className="cut">{label}</span>
      {badge ? <span className="nav-badge num">{badge}</span> : null}
    </button>
  )
}
