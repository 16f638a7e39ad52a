/*
 * Lays out two labelled panes and a switch between them. Both panes stay mounted whichever is
 * chosen; the choice is only written to `data-active-pane` for the style sheet, so switching
 * doesn't load their contents anew.
 */
import { useState, type ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { SegmentedControl } from '../../../../ui'
import './compare.css'

type Side = 'before' | 'after'

export interface ComparedSidesProps {
  readonly beforeLabel: string
  readonly afterLabel: string
  readonly before: ReactNode
  readonly after: ReactNode
}

/** Two versions side by side, or one at a time where there is no room for both. */
export function ComparedSides({ beforeLabel, afterLabel, before, after }: ComparedSidesProps) {
  const t = useTexts('artifacts')
  // Starts with the later version, the one a decision is usually about. This state is local and
  // independent of which change is selected.
  const [side, setSide] = useState<Side>('after')
  return (
    <>
      <div className="compare-sides">
        <SegmentedControl
          aria-label={t('comparison.side')}
          value={side}
          onValueChange={setSide}
          options={[
            { value: 'before', label: t('comparison.before') },
            { value: 'after', label: t('comparison.after') },
          ]}
        />
      </div>
      <div className="compare-grid" data-active-pane={side}>
        <section data-comparison-pane="before">
          <p className="compare-side">{t('comparison.beforeLabel', { label: beforeLabel })}</p>
          {before}
        </section>
        <section data-comparison-pane="after">
          <p className="compare-side">{t('comparison.afterLabel', { label: afterLabel })}</p>
          {after}
        </section>
      </div>
    </>
  )
}
