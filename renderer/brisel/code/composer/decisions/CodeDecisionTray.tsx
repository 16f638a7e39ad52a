import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { ActionBar, Icon, type IconName, isComposing, SpokenText } from '../../../../ui'
import { isEditableTarget } from './decision-keys'
import '../../../components/chat/chat-cards.css'
import './decisions.css'

/** Nobody reads a command in less. A key that is on its way when a card comes is meant for something else. */
const UNREAD_MS = 300

type Actions = Pick<
  ComponentProps<typeof ActionBar>,
  'leading' | 'primary' | 'secondary' | 'tertiary'
>

interface CodeDecisionTrayProps {
  /** Names the card for those who hear the page. */
  readonly label: string
  /** All that the person must have heard before they answer. */
  readonly asks: string
  readonly kind?: ReactNode
  readonly icon?: IconName
  /** At the end of the line that says the kind. */
  readonly aside?: ReactNode
  readonly actions: Actions
  /** Hears the keys that nothing within has taken. */
  readonly onKey?: (event: KeyboardEvent) => void
  /** Makes the card a form. */
  readonly onSubmit?: () => void
  readonly children: ReactNode
}

/** Where the agent waits for the person. Draw it anew for each thing that waits. */
export function CodeDecisionTray(props: CodeDecisionTrayProps) {
  const { label, asks, kind, icon, aside, actions, onKey, onSubmit, children } = props
  const card = useRef<HTMLElement>(null)
  const shownAt = useRef(0)
  const asksId = useId()
  // Who writes goes on writing, and would hear nothing of a card that has not got the focus.
  const [isBeside] = useState(() => isEditableTarget(document.activeElement))
  useLayoutEffect(() => {
    shownAt.current = performance.now()
    const element = card.current
    if (!isBeside) element?.focus({ preventScroll: true })
    return () => {
      if (!element?.contains(document.activeElement)) return
      // In the prompt, where it would go by itself, the next card could not take it.
      element.closest<HTMLElement>('[data-decision-home]')?.focus({ preventScroll: true })
    }
  }, [isBeside])

  const isUnread = () => performance.now() - shownAt.current < UNREAD_MS
  /** The key that answered the last card may still be down: it must not press a button of this one. */
  const dropHeldKeys = (event: KeyboardEvent) => {
    const answers = event.key === 'Enter' || event.key === 'Escape'
    if (!answers || isEditableTarget(event.target) || !(event.repeat || isUnread())) return
    event.preventDefault()
    event.stopPropagation()
  }
  const body = (
    <>
      {children}
      <ActionBar size="sm" menuSide="top" {...actions} />
    </>
  )
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <section
      ref={card}
      className="chat-card-shell ask decision"
      aria-label={label}
      aria-describedby={asksId}
      tabIndex={-1}
      onKeyDownCapture={dropHeldKeys}
      onKeyDown={(event) => {
        if (!event.defaultPrevented && !isComposing(event)) onKey?.(event)
      }}
    >
      <span id={asksId} hidden>
        {asks}
      </span>
      {isBeside && <SpokenText>{`${label}. ${asks}`}</SpokenText>}
      {kind && (
        <p className="decision-kind">
          {icon && <Icon of={icon} size={14} />}
          {kind}
          {aside}
        </p>
      )}
      {onSubmit ? (
        <form
          onSubmit={(event) => {
            event.preventDefault()
            onSubmit()
          }}
        >
          {body}
        </form>
      ) : (
        body
      )}
    </section>
  )
}
