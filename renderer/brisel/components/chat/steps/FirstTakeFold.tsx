import { useEffect, useState } from 'react'
import type { FirstTake } from '../../../lib/turn/types'
import { MarkdownContent } from '../../markdown/MarkdownContent'
import { useCollapseAnimation } from './useCollapseAnimation'
import { useStaggeredReveal } from './useStaggeredReveal'
import './steps.css'

const LEAVE_MS = 340

export interface FirstTakeFoldProps {
  readonly take?: FirstTake | null
  /** What it showed when the answer came: it folds away from there. */
  readonly leavingText?: string
}

/** A short provisional answer, until the real one takes its place. */
export function FirstTakeFold({ take, leavingText = '' }: FirstTakeFoldProps) {
  const current = take?.text.trim() ? take.text : ''
  const [isLeaving, setIsLeaving] = useState(leavingText !== '')
  const [last, setLast] = useState(current || leavingText)
  if (current !== '' && current !== last) setLast(current)
  useEffect(() => {
    if (!isLeaving) return
    const frame = requestAnimationFrame(() => setIsLeaving(false))
    return () => cancelAnimationFrame(frame)
  }, [isLeaving])
  const { mounted, folded } = useCollapseAnimation(current !== '' || isLeaving, {
    animateOpen: leavingText === '',
    durationMs: LEAVE_MS,
  })
  const shown = useStaggeredReveal(last, { reduced: leavingText !== '' })
  if (!mounted || last === '') return null
  return (
    <div className="log-fold first-take" data-folded={folded}>
      <div aria-hidden="true">
        <MarkdownContent text={shown} enableForms={false} enableCharts={false} />
      </div>
      <span className="unseen" aria-live="polite">
        {take?.done ? current : ''}
      </span>
    </div>
  )
}
