/*
 * Draws a trigger and a popup with a search field over grouped rows, on the toolkit's combobox.
 * `Combobox` turns the caller's plain string value into an item object, which the toolkit works
 * with, and hands only the string back. `SearchList` lays out the popup and draws the items that
 * the search leaves through `Row`. The open state comes from `usePopupOpen`, so an open list also
 * counts as a float and hears of the way back.
 */
import { Combobox as ComboboxBase } from '@base-ui/react/combobox'
import { type CSSProperties, type KeyboardEvent, type ReactNode, useId } from 'react'
import { useTexts } from '../../lib/i18n'
import { Icon } from '../icon/Icon'
import { useFloatLayer } from '../overlay/layer'
import { usePopupOpen } from './open'
import { PopupLabel } from './options'
import { type PickerProps, textOf, TriggerContent, triggerProps } from './picker'
import { rowActionHandlers } from './row-actions'
import './combobox.css'

export interface ComboboxItem {
  /**
   * Identity, React key and searched text in one, so it should be unique over all groups: the
   * first item that has it is the one the trigger shows.
   */
  readonly value: string
  readonly label?: ReactNode
  /** Muted text after the label, in parentheses. */
  readonly note?: ReactNode
  readonly tag?: ReactNode
  /**
   * One item with an action is enough to make the whole list a grid, with each item in a row of
   * its own.
   */
  readonly action?: ReactNode
  /**
   * Takes the place of the check at the row's start; the check then moves to its end.
   */
  readonly icon?: ReactNode
  readonly disabled?: boolean
  readonly title?: string
}

export interface ComboboxGroup<Item extends ComboboxItem = ComboboxItem> {
  readonly key: string
  readonly name?: ReactNode
  readonly items: readonly Item[]
  readonly className?: string
}

/** Whether a text holds the query, by the rules of the person's language. */
export type Matcher = (text: string, query: string) => boolean

export interface ComboboxProps<Item extends ComboboxItem> extends PickerProps {
  readonly groups?: readonly ComboboxGroup<Item>[]
  /**
   * Replaces the built-in search through label and value altogether. `contains` is handed in so
   * that it can compare texts by the same rules.
   */
  readonly filter?: (item: Item, query: string, contains: Matcher) => boolean
  /**
   * Draws the trigger's words in every case, so it has to stand in for the placeholder too: it
   * gets `undefined` when nothing is chosen, and a bare `value` and `label` when no item has the
   * value.
   */
  readonly renderValue?: (item: Item | ComboboxItem | undefined) => ReactNode
  readonly footer?: ReactNode
  readonly searchPlaceholder?: string
  readonly searchAriaLabel?: string
  readonly emptyText?: ReactNode
  readonly disableAnchorTracking?: boolean
}

/** A value that no item stands for still shows, as what it is. */
const chosenOf = <Item extends ComboboxItem>(
  groups: readonly ComboboxGroup<Item>[],
  value: string | null | undefined,
): Item | ComboboxItem | undefined =>
  value
    ? (groups.flatMap((group) => group.items).find((item) => item.value === value) ?? {
        value,
        label: value,
      })
    : undefined

export function Combobox<Item extends ComboboxItem>({
  value,
  onValueChange,
  open,
  onOpenChange,
  groups = [],
  filter,
  renderValue,
  placeholder,
  leading,
  menuLabel,
  searchPlaceholder,
  searchAriaLabel,
  emptyText,
  footer,
  disableAnchorTracking,
  zIndex,
  id,
  name,
  disabled,
  required,
  ...trigger
}: ComboboxProps<Item>) {
  const t = useTexts('shell')
  const [shown, change] = usePopupOpen({ open, onOpenChange })
  const layer = useFloatLayer(zIndex)
  const { contains } = ComboboxBase.useFilter()
  const chosenId = useId()
  // Looked up at each draw, and a value without an item makes a fresh object each time. So the
  // toolkit has to compare items by `value`, as it is told below: by identity, the chosen row
  // could lose its mark.
  const chosen = chosenOf(groups, value)
  const chosenText = textOf(chosen?.label)
  const words = chosen ? chosen.label : (placeholder ?? t('ui.combobox.placeholder'))
  // Looks at all items, not only at those found, so the list does not change between grid and
  // plain list while somebody types.
  const isGrid = groups.some(({ items }) => items.some(({ action }) => Boolean(action)))

  return (
    <ComboboxBase.Root<ComboboxItem>
      items={groups}
      value={chosen ?? null}
      onValueChange={(item) => onValueChange?.(item?.value ?? '')}
      open={shown}
      onOpenChange={change}
      isItemEqualToValue={(item, other) => item.value === other.value}
      itemToStringLabel={labelText}
      itemToStringValue={(item) => item.value}
      filter={(item, query) =>
        filter
          ? // Only this combobox's own items come by here.
            filter(item as Item, query, contains)
          : contains(labelText(item), query) || contains(item.value, query)
      }
      autoHighlight
      grid={isGrid}
      {...{ id, name, disabled, required }}
    >
      <ComboboxBase.Trigger {...triggerProps(trigger, chosenText && chosenId)}>
        {leading}
        <TriggerContent
          isChosen={chosen !== undefined}
          chosenId={chosenId}
          chosenText={chosenText}
          loading={trigger.loading}
          // Quiet ones stand in a row with selects, and look like them.
          glyph={trigger.variant === 'quiet' ? 'chevDown' : 'chevUpDown'}
        >
          {renderValue ? renderValue(chosen) : words}
        </TriggerContent>
      </ComboboxBase.Trigger>
      <ComboboxBase.Portal>
        <ComboboxBase.Backdrop className="select-backdrop" style={{ zIndex: layer }} />
        <ComboboxBase.Positioner
          className="float-layer"
          style={{ zIndex: layer }}
          sideOffset={6}
          align="start"
          disableAnchorTracking={disableAnchorTracking}
        >
          <SearchList
            {...{ menuLabel, searchPlaceholder, searchAriaLabel, emptyText, footer }}
            ariaLabel={trigger.ariaLabel}
            isGrid={isGrid}
          />
        </ComboboxBase.Positioner>
      </ComboboxBase.Portal>
    </ComboboxBase.Root>
  )
}

interface SearchListProps extends Pick<
  ComboboxProps<ComboboxItem>,
  'ariaLabel' | 'menuLabel' | 'searchPlaceholder' | 'searchAriaLabel' | 'emptyText' | 'footer'
> {
  /** An option hides from a screen reader what can be pressed in it; the cell of a grid does not. */
  readonly isGrid: boolean
}

function SearchList(props: SearchListProps) {
  const t = useTexts('shell')
  const { footer, searchPlaceholder, searchAriaLabel, emptyText, isGrid } = props
  const search = searchAriaLabel ?? t('ui.combobox.search')
  // Names both the popup and the list. The search field keeps `search` as its name, even when the
  // combobox has an `ariaLabel`.
  const name = props.ariaLabel ?? search
  return (
    <ComboboxBase.Popup className="popup combobox-popup" aria-label={name} {...rowActionHandlers}>
      <PopupLabel>{props.menuLabel}</PopupLabel>
      <div className="search-row">
        <Icon of="search" size={14} />
        <ComboboxBase.Input
          placeholder={searchPlaceholder ?? t('ui.combobox.search')}
          aria-label={search}
          onKeyDown={keepCaretKeys}
        />
      </div>
      <ComboboxBase.Empty className="combobox-empty">
        {emptyText ?? t('ui.combobox.empty')}
      </ComboboxBase.Empty>
      <ComboboxBase.List
        className="combobox-list"
        aria-label={name}
        style={listHeight(Boolean(footer))}
      >
        {(group: ComboboxGroup) => (
          <ComboboxBase.Group key={group.key} items={group.items} className={group.className}>
            {group.name && (
              <ComboboxBase.GroupLabel className="popup-label">
                {group.name}
              </ComboboxBase.GroupLabel>
            )}
            <ComboboxBase.Collection>
              {(item: ComboboxItem) => <Row key={item.value} item={item} isGrid={isGrid} />}
            </ComboboxBase.Collection>
          </ComboboxBase.Group>
        )}
      </ComboboxBase.List>
      {footer && <div className="combobox-footer">{footer}</div>}
    </ComboboxBase.Popup>
  )
}

/**
 * An empty text in place of none lets the search and the row's title use it without a check. By
 * the built-in search, such an item is found by its value.
 */
const labelText = (item: ComboboxItem): string => textOf(item.label) ?? ''

const listHeight = (hasFooter: boolean): CSSProperties => {
  // With 300px available, the list gets min(320, 300 - 44) = 256px, or min(280, 300 - 84) = 216px
  // above a footer. From 364px on, both stay at their most. Without the variable 320px counts as
  // available, which gives 276px or 236px.
  const [most, others] = hasFooter ? [280, 84] : [320, 44]
  return { maxHeight: `min(${most}px, calc(var(--available-height, 320px) - ${others}px))` }
}

/** These move through the words of the search. No row has a second cell to go to. */
function keepCaretKeys(event: KeyboardEvent & { preventBaseUIHandler: () => void }): void {
  // Only the toolkit's handler is held off. The event's default is not prevented, so the browser
  // still moves the caret.
  if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') event.preventBaseUIHandler()
}

interface RowProps {
  readonly item: ComboboxItem
  readonly isGrid: boolean
}

function Row({ item, isGrid }: RowProps) {
  const { label, note, icon, tag, action } = item
  const check = <Icon of="check" size={12} className="option-check" />
  // The label 'Main' with the note 'default' gives 'Main (default)'. A note that is an element
  // adds nothing here, though the row still shows it. If the result is empty and the item has no
  // `title`, the row gets none.
  const spoken = typeof note === 'string' && note ? `${labelText(item)} (${note})` : labelText(item)
  const row = (
    <ComboboxBase.Item
      value={item}
      disabled={item.disabled}
      className="option combobox-option"
      title={item.title ?? (spoken || undefined)}
    >
      <span className="combobox-mark">{icon ?? check}</span>
      <span className="option-text">
        {label}
        {note && <span className="combobox-note"> ({note})</span>}
      </span>
      {(icon || tag || action) && (
        <span className="combobox-end">
          {tag && <span className="tag">{tag}</span>}
          {action}
          {icon && check}
        </span>
      )}
    </ComboboxBase.Item>
  )
  // In a grid, the toolkit expects each item to be a cell inside a row; in a plain list, the item
  // itself is the option.
  return isGrid ? <ComboboxBase.Row>{row}</ComboboxBase.Row> : row
}
