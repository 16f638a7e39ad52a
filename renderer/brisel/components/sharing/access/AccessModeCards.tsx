/*
 * Offers audiences as a group of radio cards, and renders the editor of an option only while that
 * option is the chosen one. The group holds no choice itself: it reports the new value and shows
 * whatever value the caller passes back.
 */
import type { ReactNode } from 'react'
import { Icon, Radio, RadioGroup, Tooltip } from '../../../../ui'
import type { AccessModeOption } from './access-options'
import './access.css'

interface AccessModeCardsProps {
  readonly ariaLabel: string
  readonly value: string
  readonly options: readonly AccessModeOption[]
  readonly onValueChange: (value: AccessModeOption['value']) => void
}

/** One card for each audience. What belongs to the chosen one unfolds below it. */
export function AccessModeCards(props: AccessModeCardsProps) {
  const { ariaLabel, value, options, onValueChange } = props
  return (
    <RadioGroup
      className="access-cards"
      aria-label={ariaLabel}
      value={value}
      onValueChange={(next) => {
        // Looking the value up gives it back its narrow type, and a value that matches no option
        // is ignored.
        const option = options.find((one) => one.value === next)
        if (option) onValueChange(option.value)
      }}
    >
      {options.map((option) => (
        <AccessModeCard key={option.value} option={option}>
          {option.value === value && option.editor}
        </AccessModeCard>
      ))}
    </RadioGroup>
  )
}

/**
 * Keys with which a radio group may move its selection.
 */
const NOT_FOR_THE_CARDS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Home', 'End']

interface AccessModeCardProps {
  readonly option: AccessModeOption
  readonly children: ReactNode
}

function AccessModeCard({ option, children }: AccessModeCardProps) {
  // Any non-empty lockReason disables the card and becomes its tooltip; null or nothing leaves it
  // free to choose.
  const { value, icon, title, desc, lockReason } = option
  return (
    <div className="access-card" data-testid={lockReason ? `${value}-option-locked` : undefined}>
      <Tooltip content={lockReason}>
        <Radio value={value} variant="card" indicator="end" disabled={Boolean(lockReason)}>
          <Icon of={icon} />
          <span className="access-words">
            {title}
            <span className="access-second">{desc}</span>
          </span>
        </Radio>
      </Tooltip>
      {children && (
        // A caret that moves in a field must not move the choice.
        <div
          className="access-fold"
          role="presentation"
          onKeyDown={(event) => {
            // Only these keys stop here, so others such as Enter still reach the handlers further
            // out.
            if (NOT_FOR_THE_CARDS.includes(event.key)) event.stopPropagation()
          }}
        >
          {children}
        </div>
      )}
    </div>
  )
}
