/*
 * A button with a label and the content that it opens, used for lines of the log. The click only
 * flips isOpen; the collapse animation turns that into whether the content is mounted and whether
 * it is folded, so the two can differ from isOpen for a while.
 */
import { useId, useState, type ReactNode } from 'react'
import { cx, Icon } from '../../../../ui'
import { useCollapseAnimation } from '../../../components/chat/steps/use-collapse-animation'
import '../../../components/chat/steps/steps.css'
import './timeline.css'

interface LogFoldProps {
  readonly label: ReactNode
  /** What is worth a look, as "1 failed". */
  readonly flag?: string
  /** It opens to steps, each with its mark. */
  readonly hasSteps?: boolean
  /**
   * Read only when the line is first drawn. Changing it later neither opens nor closes the line.
   */
  readonly opensAtOnce?: boolean
  /** Drawn only while it is open. */
  readonly children: ReactNode
}

/** A line of the log that opens. */
export function LogFold(props: LogFoldProps) {
  const { label, flag, hasSteps = false, opensAtOnce = false, children } = props
  // Ties the button to its content, and is named there only while the content is mounted, so it
  // never points to a missing element.
  const id = useId()
  const [isOpen, setIsOpen] = useState(opensAtOnce)
  const { mounted, folded } = useCollapseAnimation(isOpen)
  return (
    <section className="log">
      <button
        type="button"
        className={cx('log-head', !hasSteps && 'has-no-steps')}
        aria-expanded={isOpen}
        aria-controls={mounted ? id : undefined}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span className="log-mark">
          <Icon of="chevRight" size={12} className="log-chevron" />
        </span>
        <span className="log-label">{label}</span>{' '}
        {flag && <span className="log-flag">{flag}</span>}
      </button>
      {mounted && (
        <div className="log-fold" data-folded={folded} inert={folded} id={id}>
          <div>{children}</div>
        </div>
      )}
    </section>
  )
}
