import { useState } from 'react'
import { Menu, type AnchorRectangle, type IconName, type MenuEntry } from '../../../ui'
import { ItemButton } from './ItemButton'

interface MoreActionsMenuProps {
  readonly label: string
  /** Whose it is, where the label doesn't say so. */
  readonly about?: string
  /** Read when the menu is drawn. */
  readonly items: () => readonly MenuEntry[]
  readonly icon?: IconName
  readonly width?: number
  readonly align?: 'start' | 'end'
  readonly className?: string
  readonly disabled?: boolean
}

/** The menu of one item. Long lists have many: each comes into being when it is first opened. */
export function MoreActionsMenu(props: MoreActionsMenuProps) {
  const { label, items, className } = props
  const [anchor, setAnchor] = useState<AnchorRectangle | null>(null)
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <ItemButton
        of={props.icon ?? 'more'}
        label={label}
        aria-description={props.about}
        className={className}
        disabled={props.disabled}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={({ currentTarget }) => {
          setAnchor(currentTarget.getBoundingClientRect())
          setIsOpen(!isOpen)
        }}
      />
      {anchor && (
        <Menu
          open={isOpen}
          anchor={anchor}
          width={props.width}
          align={props.align}
          ariaLabel={label}
          items={items()}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  )
}
