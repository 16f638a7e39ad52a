/*
 * Draws a select without a search field, on the toolkit's select. The options are used in two
 * shapes: flattened, to find the chosen one and its label, and as given, to draw the rows. Opening
 * and closing go through `usePopupOpen`, and trigger and layer work as in the combobox.
 */
import { Select as SelectBase } from '@base-ui/react/select'
import { type CSSProperties, type ReactNode, useId } from 'react'
import { useTexts } from '../../lib/i18n'
import { useFloatLayer } from '../overlay/layer'
import { usePopupOpen } from './open'
import { flattenSelectOptions, PopupLabel, type SelectEntry } from './options'
import { type PickerProps, textOf, TriggerContent, triggerProps } from './picker'
import { renderSelectOptions } from './select-rows'

export interface SelectProps extends PickerProps {
  readonly options?: readonly SelectEntry[]
  /** Names the select when `ariaLabel` is absent; a pill shows it too. */
  readonly label?: ReactNode
  /**
   * Without it, the popup is at least as wide as its trigger, or 160px if that width is not known.
   */
  readonly menuMinWidth?: CSSProperties['minWidth']
}

export function Select({
  value,
  onValueChange,
  open,
  onOpenChange,
  options = [],
  placeholder,
  label,
  leading,
  menuLabel,
  menuMinWidth,
  zIndex,
  id,
  name,
  disabled,
  required,
  ...trigger
}: SelectProps) {
  // A given `ariaLabel` wins over the label's text. The result names both the trigger and the
  // list.
  const { variant, ariaLabel = textOf(label) } = trigger
  const t = useTexts('shell')
  const [shown, change] = usePopupOpen({ open, onOpenChange })
  const layer = useFloatLayer(zIndex)
  const chosenId = useId()
  const items = flattenSelectOptions(options)
  // A value that no option has leaves this undefined, and the trigger shows the placeholder. The
  // combobox shows the value itself in that case.
  const chosen = items.find((option) => option.value === value)
  const chosenText = textOf(chosen?.label)
  // A pill without a `label` shows its `ariaLabel` before the value.
  const prefix = variant === 'pill' ? (label ?? ariaLabel) : undefined

  return (
    <SelectBase.Root
      items={items}
      value={value ?? null}
      onValueChange={(next) => {
        // The toolkit can report null for no choice. That is dropped here, so the caller hears
        // only of real values.
        if (next !== null) onValueChange?.(next)
      }}
      open={shown}
      onOpenChange={change}
      modal={false}
      {...{ id, name, disabled, required }}
    >
      <SelectBase.Trigger {...triggerProps({ ...trigger, ariaLabel }, chosenText && chosenId)}>
        {leading}
        {prefix && <span className="select-prefix">{prefix}</span>}
        <TriggerContent
          isChosen={chosen !== undefined}
          chosenId={chosenId}
          chosenText={chosenText}
          loading={trigger.loading}
          glyph={variant === 'unstyled' ? 'chevUpDown' : 'chevDown'}
        >
          {chosen ? chosen.label : (placeholder ?? t('ui.select.placeholder'))}
        </TriggerContent>
      </SelectBase.Trigger>
      <SelectBase.Portal>
        <SelectBase.Backdrop className="select-backdrop" style={{ zIndex: layer }} />
        <SelectBase.Positioner
          className="float-layer"
          style={{ zIndex: layer }}
          sideOffset={6}
          align="start"
          alignItemWithTrigger={false}
        >
          <SelectBase.Popup
            className="popup scrolls"
            style={{ minWidth: menuMinWidth ?? 'var(--anchor-width, 160px)' }}
          >
            <PopupLabel>{menuLabel}</PopupLabel>
            <SelectBase.List aria-label={ariaLabel}>{renderSelectOptions(options)}</SelectBase.List>
          </SelectBase.Popup>
        </SelectBase.Positioner>
      </SelectBase.Portal>
    </SelectBase.Root>
  )
}
