import type { ReactNode } from 'react'
import { cx, Icon, type IconName } from '../../../ui'
import './attention.css'

interface WorkspaceNoteProps {
  readonly icon: IconName
  /** It has to be known, and nothing has to be done. */
  readonly isQuiet?: boolean
  readonly second?: ReactNode
  readonly action?: ReactNode
  readonly children: ReactNode
}

/** What the whole workspace for code has to say, in a line below its head. */
export function WorkspaceNote(props: WorkspaceNoteProps) {
  const { icon, isQuiet = false, second, action, children } = props
  return (
    <div className={cx('workspace-note', isQuiet && 'is-quiet')}>
      <Icon of={icon} size={14} />
      <output>
        {children}
        {second && <span className="workspace-note-second">{second}</span>}
      </output>
      {action}
    </div>
  )
}
