import { useRef, useState, type ReactNode } from 'react'
import { Menu, type MenuEntry } from '../../../ui'

interface MenuButtonProps {
  readonly className: string
  readonly label: string
  readonly menuLabel: string
  /** Asked only when the menu opens. */
  readonly items: () => readonly MenuEntry[]
  readonly children: ReactNode
}

/** A button with a menu that is only drawn while it is open: a long table has thousands. */
export function MenuButton({ className, label, menuLabel, items, children }: MenuButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <>
      <button
        ref={button}
        type="button"
        className={className}
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={() => setAnchor(button.current)}
      >
        {children}
      </button>
      {anchor && (
        <Menu
          open
          anchor={anchor}
          align="start"
          ariaLabel={menuLabel}
          items={items()}
          onClose={() => {
            setAnchor(null)
            button.current?.focus({ preventScroll: true })
          }}
        />
      )}
    </>
  )
}
