import type { ReactNode, Ref } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx, Icon, type IconName } from '../../../ui'
import { ItemActions } from '../collection/items'
import '../collection/items.css'
import './rail.css'

interface RailRowProps {
  readonly icon: IconName
  readonly title: string
  readonly tooltip?: string
  /** Below the title. */
  readonly lines?: readonly (string | null)[]
  /** Before the time. */
  readonly mark?: ReactNode
  readonly when?: string | null
  /** Take the time's place under the pointer. */
  readonly actions?: ReactNode
  readonly onOpen: () => void
  readonly className?: string
  readonly ref?: Ref<HTMLDivElement>
}

export function RailRow({ icon, title, lines = [], when, actions, ...props }: RailRowProps) {
  return (
    <div ref={props.ref} className={cx('item rail-row', props.className)}>
      <Icon of={icon} />
      <div className="grow">
        <button
          type="button"
          className="item-activator cut"
          title={props.tooltip ?? title}
          onClick={props.onOpen}
        >
          {title}
        </button>
        {lines.map((line) => line && <p key={line}>{line}</p>)}
      </div>
      {props.mark}
      <span className="rail-end">
        {when && <span className="rail-when">{when}</span>}
        {actions && <ItemActions className="on-hover">{actions}</ItemActions>}
      </span>
    </div>
  )
}

interface RailHintProps {
  readonly icon: IconName
  readonly text: string
  readonly onClick: () => void
}

/** Stands in an empty list, and fills it. */
export const RailHint = ({ icon, text, onClick }: RailHintProps) => (
  <button type="button" className="rail-row rail-hint" onClick={onClick}>
    <Icon of={icon} />
    <span className="grow">{text}</span>
  </button>
)

interface RailShowMoreProps {
  readonly hiddenCount: number
  readonly expanded: boolean
  readonly onToggle: () => void
}

export function RailShowMore({ hiddenCount, expanded, onToggle }: RailShowMoreProps) {
  const t = useTexts('shell')
  if (hiddenCount <= 0) return null
  return (
    <button type="button" className="rail-more" aria-expanded={expanded} onClick={onToggle}>
      {expanded ? t('rail.showMore.less') : t('rail.showMore.more', { count: hiddenCount })}
    </button>
  )
}
