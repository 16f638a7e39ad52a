import { Combobox as ComboboxBase } from '@base-ui/react/combobox'
import { type CSSProperties, type ReactNode, useId } from 'react'
import { useTexts } from '../../lib/i18n'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import { useFloatLayer } from '../overlay/layer'
import { Spinner } from '../status/Spinner'
import { usePopupOpen } from './open'
import { PopupLabel } from './options'
import { type PickerProps, triggerClass } from './Select'
import './select.css'
import './combobox.css'

export interface ComboboxItem {
  readonly value: string
  readonly label?: ReactNode
  /** Muted text after the label, in parentheses. */
  readonly note?: ReactNode
  readonly tag?: ReactNode
  readonly action?: ReactNode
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
  readonly filter?: (item: Item, query: string, contains: Matcher) => boolean
  readonly renderValue?: (item: Item | ComboboxItem | undefined) => ReactNode
  readonly footer?: ReactNode
  readonly searchPlaceholder?: string
  readonly searchAriaLabel?: string
  readonly emptyText?: ReactNode
  readonly disableAnchorTracking?: boolean
}

const textOf = ({ label }: ComboboxItem): string =>
  typeof label === 'string' || typeof label === 'number' ? String(label) : ''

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

export function Combobox<Item extends ComboboxItem>(props: ComboboxProps<Item>) {
  const { value, onValueChange, open, onOpenChange, groups = [], filter, ...others } = props
  const { renderValue, footer, placeholder, searchPlaceholder, searchAriaLabel, ...more } = others
  const { emptyText, disableAnchorTracking, variant, size, loading, invalid, ...rest } = more
  const { ariaLabel, menuLabel, width, minWidth, zIndex, style, className, ...own } = rest
  const { id, name, disabled, required, ...attributes } = own
  const t = useTexts('shell')
  const [shown, change] = usePopupOpen({ open, onOpenChange })
  const layer = useFloatLayer(zIndex)
  const { contains } = ComboboxBase.useFilter()
  const chosenId = useId()
  const chosen = chosenOf(groups, value)
  const chosenText = chosen && textOf(chosen)
  const search = searchAriaLabel ?? t('ui.combobox.search')

  return (
    <ComboboxBase.Root<ComboboxItem>
      items={groups}
      value={chosen ?? null}
      onValueChange={(item) => onValueChange?.(item?.value ?? '')}
      open={shown}
      onOpenChange={change}
      isItemEqualToValue={(item, other) => item.value === other.value}
      itemToStringLabel={textOf}
      itemToStringValue={(item) => item.value}
      filter={(item, query) =>
        filter
          ? // Only this combobox's own items come by here.
            filter(item as Item, query, contains)
          : contains(textOf(item), query) || contains(item.value, query)
      }
      autoHighlight
      id={id}
      name={name}
      disabled={disabled}
      required={required}
    >
      <ComboboxBase.Trigger
        aria-label={ariaLabel}
        aria-invalid={invalid || undefined}
        aria-busy={loading || undefined}
        {...attributes}
        aria-describedby={cx(attributes['aria-describedby'], chosenText && chosenId)}
        className={triggerClass({ variant, size, className })}
        style={{ width, minWidth, ...style }}
      >
        <span className={cx('select-value', !chosen && 'is-placeholder')}>
          {renderValue
            ? renderValue(chosen)
            : chosen
              ? chosen.label
              : (placeholder ?? t('ui.combobox.placeholder'))}
        </span>
        {chosenText && (
          <span id={chosenId} hidden>
            {t('ui.select.selected', { label: chosenText })}
          </span>
        )}
        {loading ? <Spinner /> : <Icon of="chevUpDown" size={12} />}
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
          <ComboboxBase.Popup className="popup combobox-popup" aria-label={ariaLabel ?? search}>
            <PopupLabel>{menuLabel}</PopupLabel>
            <div className="search-row">
              <Icon of="search" size={14} />
              <ComboboxBase.Input
                placeholder={searchPlaceholder ?? t('ui.combobox.search')}
                aria-label={search}
              />
            </div>
            <ComboboxBase.Empty className="combobox-empty">
              {emptyText ?? t('ui.combobox.empty')}
            </ComboboxBase.Empty>
            <ComboboxBase.List className="combobox-list" style={listHeight(Boolean(footer))}>
              {(group: ComboboxGroup<Item>) => (
                <ComboboxBase.Group key={group.key} items={group.items} className={group.className}>
                  {group.name && (
                    <ComboboxBase.GroupLabel className="popup-label">
                      {group.name}
                    </ComboboxBase.GroupLabel>
                  )}
                  <ComboboxBase.Collection>
                    {(item: Item) => <Row key={item.value} item={item} />}
                  </ComboboxBase.Collection>
                </ComboboxBase.Group>
              )}
            </ComboboxBase.List>
            {footer && <div className="combobox-footer">{footer}</div>}
          </ComboboxBase.Popup>
        </ComboboxBase.Positioner>
      </ComboboxBase.Portal>
    </ComboboxBase.Root>
  )
}

const listHeight = (hasFooter: boolean): CSSProperties => {
  const [most, others] = hasFooter ? [280, 84] : [320, 44]
  return { maxHeight: `min(${most}px, calc(var(--available-height, 320px) - ${others}px))` }
}

function Row({ item }: { readonly item: ComboboxItem }) {
  const { label, note, icon, tag, action } = item
  const check = <Icon of="check" size={12} className="option-check" />
  const spoken = typeof note === 'string' && note ? `${textOf(item)} (${note})` : textOf(item)
  return (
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
}
