import { Select as SelectBase } from '@base-ui/react/select'
import { type ComponentPropsWithRef, type CSSProperties, type ReactNode, useId } from 'react'
import { useTexts } from '../../lib/i18n'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import { useFloatLayer } from '../overlay/layer'
import { Spinner } from '../status/Spinner'
import { type OpenProps, usePopupOpen } from './open'
import { flattenSelectOptions, PopupLabel, renderSelectOptions, type SelectEntry } from './options'
import './select.css'

/** What the triggers of selects and comboboxes have in common. */
export interface PickerProps
  extends OpenProps, Omit<ComponentPropsWithRef<'button'>, 'value' | 'onChange' | 'type'> {
  readonly value?: string | null
  readonly onValueChange?: (value: string) => void
  readonly placeholder?: ReactNode
  readonly variant?: 'field' | 'pill' | 'quiet' | 'unstyled'
  readonly size?: 'md' | 'sm'
  readonly loading?: boolean
  readonly invalid?: boolean
  readonly required?: boolean
  readonly ariaLabel?: string
  /** A small line on top of the list. */
  readonly menuLabel?: ReactNode
  readonly width?: CSSProperties['width']
  readonly minWidth?: CSSProperties['minWidth']
  readonly zIndex?: number
}

export interface SelectProps extends PickerProps {
  readonly options?: readonly SelectEntry[]
  /** Names the select when `ariaLabel` is absent; a pill shows it too. */
  readonly label?: ReactNode
  readonly leading?: ReactNode
  readonly menuMinWidth?: CSSProperties['minWidth']
}

export const triggerClass = ({ variant = 'field', size, className }: PickerProps) =>
  cx(
    variant !== 'unstyled' && 'select',
    variant !== 'unstyled' && variant !== 'field' && variant,
    variant === 'field' && size === 'sm' && 'sm',
    className,
  )

const isText = (content: ReactNode): content is string | number =>
  typeof content === 'string' || typeof content === 'number'

export function Select(props: SelectProps) {
  const { value, onValueChange, open, onOpenChange, options = [], placeholder, ...others } = props
  const { variant = 'field', size, loading = false, invalid, label, ariaLabel, ...more } = others
  const { menuLabel, leading, width, minWidth, menuMinWidth, zIndex, style, ...rest } = more
  const { id, name, disabled, required, className, ...attributes } = rest
  const t = useTexts('shell')
  const [shown, change] = usePopupOpen({ open, onOpenChange })
  const layer = useFloatLayer(zIndex)
  const chosenId = useId()
  const flat = flattenSelectOptions(options)
  const chosen = flat.find((option) => option.value === value)
  const described = chosen && isText(chosen.label)
  const prefix = variant === 'pill' ? (label ?? ariaLabel) : undefined

  return (
    <SelectBase.Root
      items={flat}
      value={value ?? null}
      onValueChange={(next) => {
        if (next !== null) onValueChange?.(next)
      }}
      open={shown}
      onOpenChange={change}
      modal={false}
      id={id}
      name={name}
      disabled={disabled}
      required={required}
    >
      <SelectBase.Trigger
        aria-label={ariaLabel ?? (isText(label) ? String(label) : undefined)}
        aria-invalid={invalid || undefined}
        aria-busy={loading || undefined}
        {...attributes}
        aria-describedby={cx(attributes['aria-describedby'], described && chosenId)}
        className={triggerClass({ variant, size, className })}
        style={{ width, minWidth, ...style }}
      >
        {variant === 'quiet' && leading}
        {prefix && <span className="select-prefix">{prefix}:</span>}
        <span className={cx('select-value', !chosen && 'is-placeholder')}>
          {chosen ? chosen.label : (placeholder ?? t('ui.select.placeholder'))}
        </span>
        {described && (
          <span id={chosenId} hidden>
            {t('ui.select.selected', { label: String(chosen.label) })}
          </span>
        )}
        {loading ? (
          <Spinner />
        ) : (
          <Icon of={variant === 'unstyled' ? 'chevUpDown' : 'chevDown'} size={12} />
        )}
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
            <SelectBase.List>{renderSelectOptions(options)}</SelectBase.List>
          </SelectBase.Popup>
        </SelectBase.Positioner>
      </SelectBase.Portal>
    </SelectBase.Root>
  )
}
