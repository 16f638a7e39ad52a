import { useState } from 'react'
import { IconButton, Menu, cx, type AnchorRectangle, type MenuEntry } from '../../../ui'

interface MoreActionsMenuProps {
  /** What it is for, and whose. */
  readonly label: string
  readonly items: readonly MenuEntry[]
  readonly width?: number
  readonly className?: string
  readonly disabled?: boolean
}

/** The menu of one item. Long lists have many: each comes into being when it is first opened. */
export function MoreActionsMenu({
  label,
  items,
  width,
  className,
  disabled,
}: MoreActionsMenuProps) {
  const [anchor, setAnchor] = useState<AnchorRectangle | null>(null)
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <IconButton
        of="more"
        size="xs"
        label={label}
        className={cx('on-hover', className)}
        disabled={disabled}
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
          width={width}
          ariaLabel={label}
          items={items}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  )
}
