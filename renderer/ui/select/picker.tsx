import { type ComponentPropsWithRef, type CSSProperties, type ReactNode, useId } from 'react'
import { useTexts } from '../../lib/i18n'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import { Spinner } from '../status/Spinner'
import type { OpenProps } from './open'
import './select.css'

interface TriggerProps extends Omit<
  ComponentPropsWithRef<'button'>,
  'value' | 'onChange' | 'type' | 'id' | 'name' | 'disabled'
> {
  readonly variant?: 'field' | 'pill' | 'quiet' | 'unstyled'
  readonly size?: 'md' | 'sm'
  readonly loading?: boolean
  readonly invalid?: boolean
  readonly ariaLabel?: string
  readonly width?: CSSProperties['width']
  readonly minWidth?: CSSProperties['minWidth']
}

/** What selects and comboboxes have in common. Any other attribute goes on the trigger. */
export interface PickerProps extends OpenProps, TriggerProps {
  readonly id?: string
  readonly name?: string
  readonly disabled?: boolean
  readonly required?: boolean
  readonly value?: string | null
  readonly onValueChange?: (value: string) => void
  readonly placeholder?: ReactNode
  /** Before the value: what is chosen here, or an icon. */
  readonly leading?: ReactNode
  /** A small line on top of the list. */
  readonly menuLabel?: ReactNode
  readonly zIndex?: number
}

/** The text of some content, when it is text. */
export const textOf = (content: ReactNode): string | undefined =>
  typeof content === 'string' || typeof content === 'number' ? String(content) : undefined

/** Attributes and look of a trigger. `chosenId` belongs to the line that says what is chosen. */
export function triggerProps(props: TriggerProps, chosenId: string | undefined) {
  const { variant = 'field', size, loading, invalid, ariaLabel, width, minWidth, ...rest } = props
  const drawn = variant !== 'unstyled'
  return {
    'aria-busy': loading || undefined,
    ...rest,
    'aria-label': ariaLabel ?? rest['aria-label'],
    'aria-invalid': invalid || rest['aria-invalid'],
    'aria-describedby': cx(rest['aria-describedby'], chosenId),
    className: cx(
      drawn && 'select',
      drawn && variant !== 'field' && variant,
      variant === 'field' && size === 'sm' && 'sm',
      rest.className,
    ),
    style: { width, minWidth, ...rest.style },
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

interface RestingPickerProps extends TriggerProps {
  /** What is chosen, as a text. */
  readonly chosenText?: string
}

/** Looks like a closed select, for the time before that is here. */
export function RestingPicker({ chosenText, children, ...trigger }: RestingPickerProps) {
  const chosenId = useId()
  const select = { role: 'combobox', 'aria-expanded': false, 'aria-haspopup': 'listbox' } as const
  return (
    <button type="button" {...triggerProps({ ...select, ...trigger }, chosenText && chosenId)}>
      <TriggerContent
        isChosen={chosenText !== undefined}
        chosenId={chosenId}
        chosenText={chosenText}
        glyph="chevDown"
      >
        {children}
      </TriggerContent>
    </button>
  )
}
