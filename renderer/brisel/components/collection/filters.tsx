/*
 * Draws a set of filters twice: as a menu in which they are chosen, and as chips that take the
 * active ones back. Both work from the same descriptors, which carry the current value and the
 * callback for a new one. Nothing is kept here: a press only calls back, and the display changes
 * once the caller passes new values. Small helpers hide the difference between a select and a
 * toggle, except where the two are drawn differently.
 */
import { useTexts } from '../../../lib/i18n'
import { Badge, Button, Icon, IconButton, Menu, type MenuEntry } from '../../../ui'
import './collection.css'

interface FilterOption {
  readonly value: string
  readonly label: string
  readonly title?: string
}

/**
 * One value out of several. `allValue` should be among the options too, or the menu offers no way
 * back to it.
 */
interface SelectFilter {
  readonly id: string
  readonly label: string
  readonly value: string
  /** Lets everything through. */
  readonly allValue: string
  readonly options: readonly FilterOption[]
  readonly onChange: (value: string) => void
}

interface ToggleFilter {
  readonly id: string
  readonly label: string
  readonly toggle: true
  readonly value: boolean
  readonly onChange: (value: boolean) => void
}

export type FilterDescriptor = SelectFilter | ToggleFilter

/**
 * Tests for the key, not its value, so a select filter must not carry a `toggle` property at all.
 */
const isToggle = (filter: FilterDescriptor): filter is ToggleFilter => 'toggle' in filter

/**
 * With `allValue` 'all', a value of 'page' is active and 'all' is not. A toggle is active while it
 * is on.
 */
export const isFilterActive = (filter: FilterDescriptor): boolean =>
  isToggle(filter) ? filter.value : filter.value !== filter.allValue

/**
 * A value that has no matching option is shown raw, so its chip still says something.
 */
export const filterValueLabel = (filter: FilterDescriptor): string =>
  isToggle(filter)
    ? filter.label
    : (filter.options.find(({ value }) => value === filter.value)?.label ?? filter.value)

const clearFilter = (filter: FilterDescriptor): void =>
  isToggle(filter) ? filter.onChange(false) : filter.onChange(filter.allValue)

/** Unchecked entries keep the place of the mark. */
const mark = (isChecked: boolean) =>
  isChecked ? <Icon of="check" size={14} /> : <span className="filter-no-mark" />

/**
 * A toggle becomes a single checkbox entry. A select becomes a submenu of radio entries, with the
 * chosen label as a hint while it is active. Option ids are prefixed, as in `kind:page`, so that
 * equal values in two filters stay apart.
 */
const entryOf = (filter: FilterDescriptor): MenuEntry =>
  isToggle(filter)
    ? {
        id: filter.id,
        label: filter.label,
        icon: mark(filter.value),
        role: 'menuitemcheckbox',
        aria: { 'aria-checked': filter.value },
        keepOpen: true,
        onClick: () => filter.onChange(!filter.value),
      }
    : {
        id: filter.id,
        label: filter.label,
        icon: mark(false),
        hint: isFilterActive(filter) ? filterValueLabel(filter) : null,
        submenu: filter.options.map(({ value, label, title }) => ({
          id: `${filter.id}:${value}`,
          label,
          title,
          icon: mark(value === filter.value),
          role: 'menuitemradio',
          aria: { 'aria-checked': value === filter.value },
          // Choosing the `allValue` option here has the same effect as removing the chip.
          onClick: () => filter.onChange(value),
        })),
      }

interface FiltersProps {
  readonly filters: readonly FilterDescriptor[]
}

export function CollectionFilterMenu({ filters }: FiltersProps) {
  const t = useTexts('library')
  // Counts active filters, not options. The number goes into the `aria-label` as well, because
  // that label replaces the button's content, badge included, for screen readers.
  const count = filters.filter(isFilterActive).length
  const label = t('collection.filter.label')
  return (
    <Menu
      width={220}
      align="start"
      ariaLabel={label}
      items={filters.map(entryOf)}
      trigger={
        <Button
          variant="subtle"
          size="sm"
          aria-label={count > 0 ? t('collection.filter.activeAriaLabel', { count }) : label}
        >
          <Icon of="filter" size={14} />
          {label}
          {count > 0 && (
            <Badge variant="accent" size="xs">
              {count}
            </Badge>
          )}
        </Button>
      }
    />
  )
}

interface ActiveFilterChipsProps extends FiltersProps {
  /**
   * Called once for all filters, in place of their own `onChange`, so the caller has to reset
   * every value. The button for it appears from two active filters on; a single one has its chip.
   */
  readonly onClear: () => void
}

export function ActiveFilterChips({ filters, onClear }: ActiveFilterChipsProps) {
  const t = useTexts('library')
  const active = filters.filter(isFilterActive)
  if (active.length === 0) return null
  return (
    <fieldset className="filter-chips" aria-label={t('collection.filter.activeFilters')}>
      {active.map((filter) => (
        <span key={filter.id} className="filter-chip">
          {!isToggle(filter) && <span className="filter-chip-name">{filter.label}</span>}
          <span className="cut">{filterValueLabel(filter)}</span>
          <IconButton
            of="close"
            size="xs"
            iconSize={12}
            label={t('collection.filter.removeAriaLabel', { label: filter.label })}
            onClick={() => clearFilter(filter)}
          />
        </span>
      ))}
      {active.length > 1 && (
        <Button variant="subtle" size="xs" onClick={onClear}>
          {t('collection.filter.clear')}
        </Button>
      )}
    </fieldset>
  )
}
