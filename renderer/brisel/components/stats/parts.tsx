/*
 * Small building blocks shared by the statistics views: a titled section, a failure message and a
 * loading placeholder. They hold no state; what they show and what a retry does comes from the
 * caller.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import type { StatsFailureReading } from '../../state/publishing/stats'
import './stats.css'

interface StatsSectionPartProps {
  readonly title: string
  readonly aside?: string
  readonly children: ReactNode
}

export const StatsPart = ({ title, aside, children }: StatsSectionPartProps) => (
  <section className="stats-part">
    <h4>
      {title}
      {aside && <span>{aside}</span>}
    </h4>
    {children}
  </section>
)

interface StatsFailureProps {
  readonly reading: StatsFailureReading
  readonly onRetry?: () => void
}

/**
 * The retry button needs both a reading that allows it and a handler, so a caller can suppress it
 * by leaving out either. The alert role has the message announced when it appears.
 */
export function StatsFailure({ reading, onRetry }: StatsFailureProps) {
  const t = useTexts('artifacts')
  return (
    <p className="stats-failure" role="alert">
      {reading.message}{' '}
      {reading.retry && onRetry && (
        <button type="button" className="link" onClick={onRetry}>
          {t('stats.retry')}
        </button>
      )}
    </p>
  )
}

/** Stands where figures will be. */
export function StatsSkeleton({ label, compact = false }: { label?: string; compact?: boolean }) {
  const t = useTexts('artifacts')
  // Heights in pixels, one block each: two for the compact form, four for the whole panel. The
  // list is fixed per form, so the index can serve as key.
  const heights = compact ? [16, 96] : [54, 54, 120, 22]
  return (
    <output className="stats-skeleton" aria-label={label ?? t('stats.loading')}>
      {heights.map((height, at) => (
        // oxlint-disable-next-line react/no-array-index-key -- they are all alike, and stay as they are
        <span key={at} style={{ height }} />
      ))}
    </output>
  )
}
