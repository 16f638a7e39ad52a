/*
 * Turns a list of menu entries into the toolkit's rows and supplies the popup that holds them.
 * Entries are filtered first, then each is drawn as the first kind it matches. A submenu calls the
 * same function again for its own entries, one layer higher, inside the same sort of popup. The
 * optional close callback travels down through all levels, so a row deep inside can end the whole
 * menu.
 */
import { Menu as MenuBase } from '@base-ui/react/menu'
import type { AriaAttributes, CSSProperties, MouseEvent, ReactNode, RefCallback } from 'react'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import '../overlay/overlay.css'

/** One entry of a menu, read in this order: line, heading, submenu, row. */
export interface MenuItem {
  readonly id?: string
  readonly key?: string
  readonly label?: ReactNode
  readonly icon?: ReactNode
  /** Small text at the end: a state, a count, a key. */
  readonly hint?: ReactNode
  readonly title?: string
  readonly aria?: AriaAttributes
  /** For an entry that is chosen or not, with `aria-checked`. */
  readonly role?: 'menuitemcheckbox' | 'menuitemradio'
  readonly danger?: boolean
  readonly disabled?: boolean
  /**
   * Holds the menu open after a press, both against the toolkit's own closing and against the
   * callback.
   */
  readonly keepOpen?: boolean
  readonly onClick?: (event: MouseEvent) => void
  /**
   * Takes precedence over onClick, which is not called for such an entry. An empty list still
   * makes a submenu.
   */
  readonly submenu?: readonly MenuEntry[]
  readonly divider?: boolean
  readonly separator?: boolean
  readonly heading?: ReactNode
}

/** What is absent or false is skipped, so that a list may hold conditions. */
export type MenuEntry = MenuItem | false | null | undefined

export const isItem = (entry: MenuEntry): entry is MenuItem => Boolean(entry)

const SUBMENU_WIDTH = 200

/**
 * Rows of one level with the same text need an id or a key to tell them apart. The position is the
 * last resort: it is counted after filtering, so it shifts when a condition above the row flips.
 */
const keyOf = (item: MenuItem, position: number): string =>
  item.id ?? item.key ?? (typeof item.label === 'string' ? item.label : String(position))

function RowContent({ icon, label, hint }: Pick<MenuItem, 'icon' | 'label' | 'hint'>) {
  return (
    <>
      {icon}
      <span className="option-text">{label}</span>
      {hint !== undefined && hint !== null && <span className="option-hint">{hint}</span>}
    </>
  )
}

/** The rows of one level. `close` is given where the menu cannot close itself. */
export function renderMenuItems(
  entries: readonly MenuEntry[],
  zIndex: number,
  close?: () => void,
): ReactNode {
  // Filtered first, since everything below reads fields of the entry.
  const items = entries.filter(isItem)
  // All words stand on one edge: without an icon, there is the room of the others'.
  const icon = items.find((item) => Boolean(item.icon))?.icon
  // The first icon found, made invisible but still taking up its width. When no entry of this
  // level has one, this is undefined and no room is kept.
  const room = icon && <span style={{ display: 'flex', visibility: 'hidden' }}>{icon}</span>
  return items.map((item, position) => {
    const key = keyOf(item, position)
    // The prefix keeps a line's key apart from that of a row named by its bare position, such as
    // "3".
    if (item.divider || item.separator) {
      return <MenuBase.Separator key={`line-${position}`} className="popup-line" />
    }
    // Compared with undefined and null, not by truth, so even 0 or an empty text makes a heading.
    if (item.heading !== undefined && item.heading !== null) {
      return (
        <MenuBase.Group key={key}>
          <MenuBase.GroupLabel className="popup-label">{item.heading}</MenuBase.GroupLabel>
        </MenuBase.Group>
      )
    }
    // Shared by plain rows and submenu triggers, so that both take class, disabled state and aria
    // alike. The role is added only when set, because an undefined one would be spread over the
    // toolkit's own.
    const look = {
      className: cx('option', item.danger && 'danger'),
      disabled: item.disabled,
      title: item.title,
      ...item.aria,
      ...(item.role && { role: item.role }),
    }
    if (item.submenu) {
      return (
        <MenuBase.SubmenuRoot key={key}>
          <MenuBase.SubmenuTrigger {...look}>
            <RowContent {...item} icon={item.icon ?? room} />
            <Icon of="chevRight" size={12} />
          </MenuBase.SubmenuTrigger>
          <MenuPopup
            side="right"
            align="start"
            sideOffset={4}
            alignOffset={-5}
            width={SUBMENU_WIDTH}
            zIndex={zIndex + 1}
          >
            {renderMenuItems(item.submenu, zIndex + 1, close)}
          </MenuPopup>
        </MenuBase.SubmenuRoot>
      )
    }
    return (
      <MenuBase.Item
        key={key}
        closeOnClick={!item.keepOpen}
        onClick={(event) => {
          // The entry's handler runs before the menu is told to close, so its work is begun while
          // the menu still stands.
          item.onClick?.(event)
          if (!item.keepOpen) close?.()
        }}
        {...look}
      >
        <RowContent {...item} icon={item.icon ?? room} />
      </MenuBase.Item>
    )
  })
}

interface MenuPopupProps extends Pick<
  MenuBase.Positioner.Props,
  'side' | 'align' | 'sideOffset' | 'alignOffset' | 'anchor'
> {
  readonly width: number
  readonly zIndex: number
  readonly ariaLabel?: string
  readonly popupRef?: RefCallback<HTMLElement>
  readonly children: ReactNode
}

export function MenuPopup(props: MenuPopupProps) {
  // What remains in place is only what the positioner understands; anything new in the props has
  // to be taken out here or it ends up there.
  const { width, zIndex, ariaLabel, popupRef, children, ...place } = props
  // A minimum, so longer rows may widen the popup.
  const size: CSSProperties = { minWidth: width }
  return (
    <MenuBase.Portal>
      <MenuBase.Positioner className="float-layer" style={{ zIndex }} {...place}>
        <MenuBase.Popup
          ref={popupRef}
          className="popup scrolls"
          style={size}
          aria-label={ariaLabel}
        >
          {children}
        </MenuBase.Popup>
      </MenuBase.Positioner>
    </MenuBase.Portal>
  )
}
