/*
 * Reveals a provisional text step by step and, once that text is gone, keeps its last wording on
 * screen while the fold closes.
 */
import { useState } from 'react'
import type { FirstTake } from '../../../lib/turn/types'
import { MarkdownContent } from '../../markdown/MarkdownContent'
import { useCollapseAnimation } from './use-collapse-animation'
import { useStaggeredReveal } from './use-staggered-reveal'
import './steps.css'

const LEAVE_MS = 340

/** A short provisional answer. It folds away when the real one takes its place. */
export function FirstTakeFold({ take }: { readonly take?: FirstTake | null }) {
  // A text of blanks alone counts as none.
  const current = take?.text.trim() ? take.text : ''
  const [last, setLast] = useState(current)
  // Never set back to empty, or the fold would have nothing to show while it closes.
  if (current !== '' && current !== last) setLast(current)
  const { mounted, folded } = useCollapseAnimation(current !== '', { durationMs: LEAVE_MS })
  // On its way out the text stands whole, in place of still growing.
  const shown = useStaggeredReveal(last, { reduced: current === '' })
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
