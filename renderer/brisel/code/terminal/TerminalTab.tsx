/*
 * Draws one terminal as a tab with its status, its name and a close button. A double click, a
 * right click or F2 swaps the name for a text field, whose result goes through name before
 * onRename hears of it. The left and right arrows move only the focus between tabs; showing a
 * terminal takes a click.
 */
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { useTexts, type Translate } from '../../../lib/i18n'
import { IconButton, isComposing } from '../../../ui'
import type { CodeTerminal } from '../../api/coding/records/review'
import './terminal-panel.css'

function codeTerminalStatusLabel(
  t: Translate<'code'>,
  { status, exit_code: code }: CodeTerminal,
): string {
  if (status === 'running') return t('terminal.status.running')
  if (status === 'failed') return t('terminal.status.disconnected')
  if (status === 'stopped') return t('terminal.status.ready')
  // Compared with undefined because 0 is a code of its own and has to be shown.
  return code === undefined
    ? t('terminal.status.exited')
    : t('terminal.status.exitedWithCode', { code })
}

/**
 * The panel lists these ids in aria-owns, so the button and the list must both take them from
 * here.
 */
export const tabIdOf = (terminalId: string): string => `terminal-tab-${terminalId}`

interface TerminalTabProps {
  readonly terminal: CodeTerminal
  readonly isActive: boolean
  readonly isBusy: boolean
  readonly onShow: () => void
  readonly onClose: () => void
  readonly onRename: (label: string) => void
}

export function TerminalTab(props: TerminalTabProps) {
  const { terminal, isActive, isBusy, onShow, onClose, onRename } = props
  const t = useTexts('code')
  const [isNaming, setIsNaming] = useState(false)
  const { label, status } = terminal
  const tab = useRef<HTMLDivElement>(null)
  // Buttons beside the tabs come and go with what runs, and leave them more or less room.
  useEffect(() => {
    // Depends on status too, as a change of status swaps the buttons beside the tabs. The second
    // ?. covers DOMs without scrollIntoView, such as those used in tests.
    if (isActive) tab.current?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' })
  }, [isActive, status])
  const name = (given: string) => {
    setIsNaming(false)
    // An empty or unchanged name calls nothing and the old one stays. Escape relies on this, since
    // it hands back the old label.
    const next = given.trim()
    if (next !== '' && next !== label) onRename(next)
  }
  return (
    <div ref={tab} className="terminal-tab" data-active={isActive || undefined}>
      <span className="terminal-dot" data-status={status} aria-hidden="true" />
      {isNaming ? (
        <NameField label={label} onDone={name} />
      ) : (
        <button
          type="button"
          role="tab"
          id={tabIdOf(terminal.id)}
          className="terminal-name"
          aria-selected={isActive}
          aria-label={t('terminal.tabAriaLabel', {
            label,
            status: codeTerminalStatusLabel(t, terminal),
          })}
          title={t('terminal.renameHint')}
          tabIndex={isActive ? 0 : -1}
          onClick={onShow}
          onDoubleClick={() => setIsNaming(true)}
          onContextMenu={(event) => {
            // Keeps the browser's own menu from opening over the name field.
            event.preventDefault()
            setIsNaming(true)
          }}
          onKeyDown={(event) => {
            if (event.key === 'F2') setIsNaming(true)
            moveAlong(event)
          }}
        >
          {label}
        </button>
      )}
      <IconButton
        of="close"
        size="xxs"
        label={t('terminal.closeAriaLabel', { label })}
        disabled={isBusy}
        onClick={onClose}
      />
    </div>
  )
}

/** The arrow keys lead from tab to tab. */
function moveAlong(event: KeyboardEvent<HTMLElement>): void {
  const steps: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }
  const step = steps[event.key]
  // Read from the DOM at each key press, in the order shown. A tab being renamed has no element
  // with the role and is passed over.
  const tabs = [
    ...(event.currentTarget
      .closest('.terminal-tabs')
      ?.querySelectorAll<HTMLElement>('[role=tab]') ?? []),
  ]
  const at = tabs.findIndex((tab) => tab === event.target)
  // Other keys leave here before preventDefault, so they keep their usual effect.
  if (step === undefined || at < 0) return
  event.preventDefault()
  // Wraps at both ends. With three tabs, right from the last gives 3 % 3 = 0, the first; left from
  // the first gives -1, which at() reads as the last.
  tabs.at((at + step) % tabs.length)?.focus()
}

interface NameFieldProps {
  readonly label: string
  /** With the old name when the person has thought better of it. */
  readonly onDone: (label: string) => void
}

function NameField({ label, onDone }: NameFieldProps) {
  const t = useTexts('code')
  // A ref and not state, because a second call may come before the next render.
  const isDone = useRef(false)
  const done = (name: string) => {
    // The field loses the focus when it goes.
    if (isDone.current) return
    // Set before onDone, which removes the field. Otherwise a blur after Escape would hand over
    // the typed text that was just given up.
    isDone.current = true
    onDone(name)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // An Enter or Escape that belongs to an input method, as when composing Japanese, must not end
    // the renaming.
    if (isComposing(event)) return
    if (event.key === 'Enter') done(event.currentTarget.value)
    if (event.key === 'Escape') done(label)
  }
  return (
    <input
      className="terminal-name"
      aria-label={t('terminal.renameAriaLabel', { label })}
      defaultValue={label}
      maxLength={48}
      ref={(field) => field?.select()}
      onKeyDown={onKeyDown}
      onBlur={(event) => done(event.currentTarget.value)}
    />
  )
}
