/*
 * Draws a vertical toolbar and the buttons that stand in it. The bar handles keys that bubble up
 * from its buttons and looks the buttons up in the DOM at each press, so children can come and go
 * without being registered.
 */
import type { KeyboardEvent, ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { IconButton, type IconName } from '../../../ui'
import './mode-rail.css'

/** One of them is open at a time. */
export const SIDE_PANEL_ID = 'artifact-side-panel'

/**
 * Each takes the current index and the number of buttons. The arrows wrap: with 4 buttons, down
 * from 3 gives (3 + 1) % 4 = 0, and up from 0 gives (0 - 1 + 4) % 4 = 3.
 */
const STEPS: Readonly<Record<string, (at: number, count: number) => number>> = {
  ArrowDown: (at, count) => (at + 1) % count,
  ArrowUp: (at, count) => (at - 1 + count) % count,
  Home: () => 0,
  End: (_, count) => count - 1,
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const at = buttons.findIndex((button) => button === document.activeElement)
  // A key without a step falls back to -1, which no array holds, so the handler returns and the
  // key keeps its usual effect.
  const next = buttons[STEPS[event.key]?.(at, buttons.length) ?? -1]
  if (!next) return
  event.preventDefault()
  next.focus()
}

/** What can stand beside something that is open. */
export function ModeRailBar({ children }: { readonly children: ReactNode }) {
  const t = useTexts('artifacts')
  return (
    // Its buttons take the focus; the toolbar only moves it among them.
    // oxlint-disable-next-line jsx-a11y/interactive-supports-focus
    <div
      className="artifact-mode-rail"
      role="toolbar"
      aria-orientation="vertical"
      aria-label={t('rail.ariaLabel')}
      onKeyDown={moveFocus}
    >
      {children}
    </div>
  )
}

interface RailButtonProps {
  readonly of: IconName
  readonly label: string
  readonly hint: string
  readonly isPressed?: boolean
  /**
   * An off button gets aria-disabled and loses its click handler, but is not given the disabled
   * attribute, so the arrow keys can still reach it and its hint.
   */
  readonly isOff?: boolean
  /** How many wait there. */
  readonly count?: number
  readonly onSelect: () => void
}

export function RailButton(props: RailButtonProps) {
  const { of, label, hint, isPressed, isOff = false, count, onSelect } = props
  return (
    <IconButton
      of={of}
      label={label}
      tooltip={`${label} · ${hint}`}
      tooltipSide="left"
      className="artifact-mode-rail-tab"
      data-count={count || undefined}
      aria-pressed={isPressed}
      aria-controls={isPressed ? SIDE_PANEL_ID : undefined}
      aria-disabled={isOff || undefined}
      onClick={isOff ? undefined : onSelect}
    />
  )
}
