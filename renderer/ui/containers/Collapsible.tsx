/*
 * Draws a section whose title is a button that opens and closes the panel below it, and leaves the
 * opening itself to the toolkit. With `open` given, the caller holds the state and has to answer
 * `onOpenChange`; without it the toolkit keeps the state, starting from `defaultOpen`.
 */
import { Collapsible as CollapsibleBase } from '@base-ui/react/collapsible'
import type { ReactNode } from 'react'
import { cx } from '../cx'
import { Icon } from '../icon/Icon'
import './containers.css'

export interface CollapsibleProps {
  readonly title: ReactNode
  /** Small text after the title, such as a count. */
  readonly meta?: ReactNode
  readonly variant?: 'compact'
  readonly open?: boolean
  readonly defaultOpen?: boolean
  readonly onOpenChange?: (open: boolean) => void
  readonly disabled?: boolean
  readonly hideChevron?: boolean
  readonly className?: string
  readonly triggerClassName?: string
  /**
   * Goes on the div within the panel, not on the panel that the toolkit opens and closes.
   */
  readonly panelClassName?: string
  readonly children?: ReactNode
}

export function Collapsible(props: CollapsibleProps) {
  const { title, meta, variant, hideChevron = false, onOpenChange } = props
  // A plain truth test would lose a count of none: 0 has to show as "0", while undefined, null and
  // '' leave out the span.
  const hasMeta = meta !== undefined && meta !== null && meta !== ''
  return (
    <CollapsibleBase.Root
      className={cx('collapsible', props.className)}
      open={props.open}
      defaultOpen={props.defaultOpen}
      onOpenChange={(open) => onOpenChange?.(open)}
      disabled={props.disabled}
    >
      <CollapsibleBase.Trigger
        className={cx('collapsible-trigger', variant, props.triggerClassName)}
      >
        <span className="grow">{title}</span>
        {hasMeta && <span className="collapsible-meta">{meta}</span>}
        {!hideChevron && <Icon of="chevRight" size={12} />}
      </CollapsibleBase.Trigger>
      <CollapsibleBase.Panel className="collapsible-panel">
        <div className={cx('collapsible-content', props.panelClassName)}>{props.children}</div>
      </CollapsibleBase.Panel>
    </CollapsibleBase.Root>
  )
}
