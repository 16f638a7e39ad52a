import type { ComponentPropsWithRef, CSSProperties, ReactNode } from 'react'
import { useTexts } from '../../lib/i18n'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import { Spinner } from '../status/Spinner'
import type { OpenProps } from './open'
import './select.css'

/** What selects and comboboxes have in common. Any other attribute goes on the trigger. */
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

/** The text of some content, when it is text. */
export const textOf = (content: ReactNode): string | undefined =>
  typeof content === 'string' || typeof content === 'number' ? String(content) : undefined

/** The props that a picker uses up; all others go on its trigger. */
const OWN_PROPS: ReadonlySet<string> = new Set(
  `value onValueChange open onOpenChange placeholder variant size loading invalid required ariaLabel
  menuLabel width minWidth zIndex id name disabled
  label leading options menuMinWidth
  groups filter renderValue footer searchPlaceholder searchAriaLabel emptyText
  disableAnchorTracking`.split(/\s+/),
)

/** Attributes and look of a trigger. `chosenId` belongs to the line that says what is chosen. */
export function triggerProps(props: PickerProps, chosenId: string | undefined) {
  const { variant = 'field', size, width, minWidth } = props
  const drawn = variant !== 'unstyled'
  const attributes: ComponentPropsWithRef<'button'> = Object.fromEntries(
    Object.entries(props).filter(([name]) => !OWN_PROPS.has(name)),
  )
  return {
    'aria-busy': props.loading || undefined,
    ...attributes,
    'aria-label': props.ariaLabel ?? attributes['aria-label'],
    'aria-invalid': props.invalid || attributes['aria-invalid'],
    'aria-describedby': cx(attributes['aria-describedby'], chosenId),
    className: cx(
      drawn && 'select',
      drawn && variant !== 'field' && variant,
      variant === 'field' && size === 'sm' && 'sm',
      props.className,
    ),
    style: { width, minWidth, ...props.style },
  }
}

interface TriggerContentProps {
  /** Absent: nothing is chosen, and the children are the placeholder. */
  readonly isChosen: boolean
  readonly chosenId: string
  readonly chosenText?: string
  readonly loading?: boolean
  readonly glyph: 'chevDown' | 'chevUpDown'
  readonly children: ReactNode
}

export function TriggerContent(props: TriggerContentProps) {
  const t = useTexts('shell')
  return (
    <>
      <span className={cx('select-value', !props.isChosen && 'is-placeholder')}>
        {props.children}
      </span>
      {props.chosenText && (
        <span id={props.chosenId} hidden>
          {t('ui.select.selected', { label: props.chosenText })}
        </span>
      )}
      {props.loading ? <Spinner /> : <Icon of={props.glyph} size={12} />}
    </>
  )
}
