/*
 * Shows the current effort in a row and opens a flyout with the levels beside it. Row and flyout
 * share one timer: the pointer entering either keeps the flyout open, and leaving either starts
 * the countdown to its closing. The level itself belongs to the parent, which hears of a choice
 * through `onPick`.
 */
import { useEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Badge, Icon, Popover } from '../../../ui'
import type { EffortOptions } from '../../lib/models/efforts'
import { effortLabel } from './effort-label'
import './model-picker.css'

/**
 * Long enough for the pointer to cross from the row to the flyout, which stand 4 pixels apart.
 */
const CLOSES_AFTER_MS = 1500

interface EffortRowProps {
  readonly efforts: EffortOptions
  readonly level: string
  readonly onPick: (level: string) => void
}

/** How hard the chosen model thinks, at the foot of the list. */
export function EffortRow({ efforts, level, onPick }: EffortRowProps) {
  const t = useTexts('models')
  // Kept as state and not as a ref, because the popover needs a new render once its anchor exists.
  const [row, setRow] = useState<HTMLButtonElement | null>(null)
  const [isOpen, setIsOpen] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // A countdown that is still running must not outlive the row.
  useEffect(() => () => clearTimeout(timer.current), [])
  const stay = () => {
    clearTimeout(timer.current)
    setIsOpen(true)
  }
  // The former countdown is cleared first. Otherwise two could run, and `stay` could stop only the
  // later one.
  const leave = () => {
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setIsOpen(false), CLOSES_AFTER_MS)
  }
  return (
    <>
      <button
        ref={setRow}
        type="button"
        className="option effort-row"
        aria-expanded={isOpen}
        data-popup-open={isOpen ? '' : undefined}
        onPointerEnter={stay}
        onPointerLeave={leave}
        onClick={stay}
      >
        <span className="option-text">{t('effort.label')}</span>
        <span className="option-hint">{effortLabel(t, level)}</span>
        <Icon of="chevRight" size={12} />
      </button>
      <Popover
        anchor={row}
        open={isOpen}
        onOpenChange={setIsOpen}
        side="right"
        align="start"
        sideOffset={4}
        ariaLabel={t('effort.label')}
        initialFocus={false}
        finalFocus={false}
        style={{ width: 240 }}
      >
        <div data-effort-flyout="" onPointerEnter={stay} onPointerLeave={leave}>
          <p className="effort-note">{t('effort.description')}</p>
          {efforts.levels.map((one) => (
            <button
              key={one}
              type="button"
              className="option"
              aria-pressed={one === level}
              data-selected={one === level ? '' : undefined}
              onClick={() => {
                // A click on a level closes the flyout at once, without the countdown.
                setIsOpen(false)
                onPick(one)
              }}
            >
              <Icon of="check" size={12} className="option-check" />
              <span className="option-text">{effortLabel(t, one)}</span>
              {one === efforts.modelDefault && (
                <Badge variant="muted" size="xs">
                  {t('effort.default')}
                </Badge>
              )}
            </button>
          ))}
        </div>
      </Popover>
    </>
  )
}
