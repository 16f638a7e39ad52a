import type { DocPending } from '../../../../shared/documents/document'
import { useTexts } from '../../../lib/i18n'
import { cx, Icon, SkeletonBar } from '../../../ui'
import './text-block.css'

interface PendingBlockProps {
  readonly block: DocPending
  /** The agent is writing in the document now. */
  readonly live: boolean
}

const LINES = ['92%', '78%', '60%'] as const

/** The place of a section that the agent is about to write. */
export function PendingBlock({ block, live }: PendingBlockProps) {
  const t = useTexts('docs')
  return (
    <div className={cx('doc-pending', live && 'is-live')} aria-live="polite">
      <Icon of="robot" size={14} />
      {t(live ? 'pending.writing' : 'pending.toWrite')} {block.intent}
      {live && LINES.map((width) => <SkeletonBar key={width} width={width} />)}
    </div>
  )
}
