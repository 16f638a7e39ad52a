/*
 * Shows the chosen audience on a button and opens the cards for the others in a popover. Arrow
 * keys move a provisional choice that lives only here, while a press or Enter reports the choice
 * to the caller and closes the popover. The cards get their options without editors, because
 * whatever belongs to the choice is rendered below the button.
 */
import { useRef, useState, type ReactNode } from 'react'
import { formatLabel } from '../../../../lib/i18n'
import { Icon, Popover } from '../../../../ui'
import type { AccessModeOption } from './access-options'
import { AccessModeCards } from './AccessModeCards'
import './access.css'

interface AccessModeDropdownProps {
  readonly ariaLabel: string
  readonly value: string
  readonly options: readonly AccessModeOption[]
  /** In place of the chosen option's own line. */
  readonly chosenDesc?: string
  readonly onValueChange: (value: AccessModeOption['value']) => void
  /** What belongs to the chosen option. */
  readonly children?: ReactNode
}

/** The chosen audience, and behind it the others. Arrows only look at them; Enter or a press takes one. */
export function AccessModeDropdown(props: AccessModeDropdownProps) {
  const { ariaLabel, value, options, chosenDesc, onValueChange, children } = props
  const [isOpen, setIsOpen] = useState(false)
  // Null until an arrow has moved; until then the cards show the real value.
  const [looked, setLooked] = useState<AccessModeOption['value'] | null>(null)
  // A ref, because the capture handlers set it just before the radio group reports a change in the
  // same event, and that callback must read it at once.
  const isByArrow = useRef(false)
  const chosen = options.find((option) => option.value === value)
  const chosenWords = chosen && `${chosen.title} ${chosenDesc || chosen.desc}`
  // Opening and closing both forget the provisional choice, so leaving by Escape or a press
  // outside changes nothing.
  const open = (next: boolean) => {
    setIsOpen(next)
    setLooked(null)
  }
  const take = (next: AccessModeOption['value']) => {
    open(false)
    // Taking the present value again only closes the popover.
    if (next !== value) onValueChange(next)
  }
  return (
    <>
      <Popover
        open={isOpen}
        onOpenChange={open}
        className="access-popup"
        ariaLabel={ariaLabel}
        initialFocus={() => document.querySelector<HTMLElement>('.access-popup [data-checked]')}
        trigger={
          <button
            type="button"
            className="access-trigger"
            data-testid="access-dropdown"
            aria-label={chosenWords ? formatLabel(ariaLabel, chosenWords) : ariaLabel}
          >
            {chosen && <Icon of={chosen.icon} />}
            <span className="access-words">
              <span className="cut">{chosen?.title ?? ariaLabel}</span>{' '}
              {chosen && <span className="access-second">{chosenDesc || chosen.desc}</span>}
            </span>
            <Icon of={isOpen ? 'chevUp' : 'chevDown'} size={12} />
          </button>
        }
      >
        <div
          role="presentation"
          onPointerDownCapture={() => (isByArrow.current = false)}
          onKeyDownCapture={(event) => {
            isByArrow.current = event.key.startsWith('Arrow')
            if (event.key !== 'Enter') return
            // Keeps the browser from also acting on Enter at the focused card.
            event.preventDefault()
            // Enter without a move before it takes the present choice, which just closes.
            const next = looked ?? chosen?.value
            if (next) take(next)
          }}
        >
          <AccessModeCards
            ariaLabel={ariaLabel}
            value={looked ?? value}
            options={options.map((option) => ({ ...option, editor: undefined }))}
            onValueChange={(next) => (isByArrow.current ? setLooked(next) : take(next))}
          />
        </div>
      </Popover>
      {children && <div data-testid="access-editor">{children}</div>}
    </>
  )
}
