import { useState, type ReactNode, type Ref } from 'react'
import { useTexts } from '../../../lib/i18n'
import { cx, Icon, type IconName } from '../../../ui'
import { ItemActions } from '../collection/items'
import '../collection/items.css'
import './rail.css'

interface RailRowProps {
  readonly icon: IconName
  readonly title: string
  /** Of a file: what tells it from others stands at both ends. */
  readonly isFileName?: boolean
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

export function RailRow(props: RailRowProps) {
  const { icon, title, isFileName = false, lines = [], when, actions } = props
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
          {isFileName ? <FileName name={title} /> : title}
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

const [LONGEST_WHOLE, END] = [20, 10]

/** A long name loses its middle. */
const FileName = ({ name }: { readonly name: string }) =>
  name.length <= LONGEST_WHOLE ? (
    name
  ) : (
    <span className="rail-file-name">
      <span className="cut">{name.slice(0, -END)}</span>
      <span>{name.slice(-END)}</span>
    </span>
  )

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

const MOST_FILES = 10

/** The beginning of a long list, and the way to the rest. The rail itself is what scrolls. */
export function useFirstFiles<T>(files: readonly T[]) {
  const [isExpanded, setIsExpanded] = useState(false)
  return {
    shown: isExpanded ? files : files.slice(0, MOST_FILES),
    more: (
      <RailShowMore
        hiddenCount={files.length - MOST_FILES}
        expanded={isExpanded}
        onToggle={() => setIsExpanded(!isExpanded)}
      />
    ),
  }
}
