/*
 * Lists the people who opened a page, in one of two forms. Tracked viewers become rows that expand
 * into their activity; the controller holds which one is open, so the rows keep no state of their
 * own and at most one viewer id is expanded. Recorded viewers get a plain table with address and
 * last visit, since nothing more is passed for them.
 */
import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import { avatarStyle } from '../../lib/account/user'
import { relativeTimeAgo } from '../../lib/relative-time'
import type { AnalyticsViewer, PublishStats, StatsSection } from '../../lib/sharing/stats'
import {
  formatDateTime,
  formatPercent,
  formatStatsClock,
  formatStatsDuration,
} from '../../lib/sharing/stats-format'
import type { OpenedViewer, StatsController } from '../../state/publishing/stats'
import { ViewerActivity } from './ViewerActivity'
import '../sharing/recipients.css'
import './stats.css'

/**
 * Up to two letters for the avatar: "jo.smith" before the @ gives JS, "jo" gives JO and "x" gives
 * X.
 */
const initialsOf = (email: string): string => {
  // Splits at anything that is neither a letter nor a digit in any script. The filter drops the
  // empty pieces that leading or doubled separators leave behind.
  const [first = '', second] = (email.split('@')[0] ?? '').split(/[^\p{L}\p{N}]+/u).filter(Boolean)
  // The second letter comes from the second word, or else from the first word's second character.
  // A name made only of separators ends as a question mark.
  return ((first[0] ?? '') + (second?.[0] ?? first[1] ?? '')).toUpperCase() || '?'
}

interface CompletionRingProps {
  /** Between 0 and 1. */
  readonly value: number
}

const SIZE = 18
/**
 * Half of 18 - 4 is 7, which leaves 2 units between the circle's line and each edge of the view
 * box, so the stroke has room on its outer side.
 */
const RADIUS = (SIZE - 4) / 2
/**
 * Circumference, about 43.98 units. Dash lengths are measured along it.
 */
const ROUND = 2 * Math.PI * RADIUS

function CompletionRing({ value }: CompletionRingProps) {
  const t = useTexts('artifacts')
  // Clamped because a share above 1 would give a misleading percentage in the label. At 0.25 the
  // dash is about 11 units long, followed by a gap of a full turn so that it does not repeat; at 0
  // only the track is drawn.
  const share = Math.min(1, Math.max(0, value))
  const label = t('stats.activity.viewed', { percent: formatPercent(share) })
  const circle = { cx: SIZE / 2, cy: SIZE / 2, r: RADIUS }
  return (
    <svg className="ring" viewBox={`0 0 ${SIZE} ${SIZE}`} role="img" aria-label={label}>
      <title>{label}</title>
      <circle {...circle} />
      {share > 0 && <circle {...circle} strokeDasharray={`${share * ROUND} ${ROUND}`} />}
    </svg>
  )
}

interface ViewerRowsProps {
  readonly viewers: readonly AnalyticsViewer[]
  readonly outline: readonly StatsSection[]
  readonly opened: OpenedViewer | null
  readonly stats: StatsController
}

/** Everybody who was there, and for one of them all that is known. */
export function ViewerRows({ viewers, outline, opened, stats }: ViewerRowsProps) {
  const t = useTexts('artifacts')
  return (
    <ul aria-label={t('stats.activity.title')}>
      {viewers.map((viewer) => {
        const { id } = viewer
        // Compares ids, so the row opens as soon as the controller names the viewer, even before
        // the detail is there. Pressing an open row closes it; retrying calls openViewer again
        // with the same id.
        const isOpen = opened?.id === id
        return (
          <li key={id}>
            <ViewerRow
              viewer={viewer}
              isOpen={isOpen}
              onToggle={() => (isOpen ? stats.closeViewer() : void stats.openViewer(id))}
            />
            {isOpen && (
              <ViewerActivity
                opened={opened}
                viewer={viewer}
                outline={outline}
                onRetry={() => void stats.openViewer(id)}
              />
            )}
          </li>
        )
      })}
    </ul>
  )
}

interface ViewerRowProps {
  readonly viewer: AnalyticsViewer
  readonly isOpen: boolean
  readonly onToggle: () => void
}

function ViewerRow({ viewer, isOpen, onToggle }: ViewerRowProps) {
  const t = useTexts('artifacts')
  // An empty email means an anonymous viewer, shown with an icon and muted text. Time is left out
  // at 0, but completion only at null, so a viewer at 0 still gets an empty ring.
  const { id, email, visits, lastSeen, totalSeconds, completion } = viewer
  // A dash stands in when no relative time can be given.
  const seen = relativeTimeAgo(lastSeen) ?? '—'
  return (
    <button type="button" className="viewer-row" aria-expanded={isOpen} onClick={onToggle}>
      <span className="face" style={email ? avatarStyle(id) : undefined} aria-hidden="true">
        {email ? initialsOf(email) : <Icon of="person" size={14} />}
      </span>
      <span className="viewer-name-and-visits">
        <span className="cut" data-muted={!email || undefined}>
          {email || t('stats.viewers.anonymous')}
        </span>
        <span className="stats-note cut" title={formatDateTime(lastSeen)}>
          {t('stats.activity.summary', { count: visits, lastSeen: seen })}
        </span>
      </span>
      {totalSeconds > 0 && (
        <span
          className="viewer-time"
          aria-label={t('stats.activity.totalTime', { time: formatStatsDuration(totalSeconds) })}
        >
          {formatStatsClock(totalSeconds)}
        </span>
      )}
      {completion !== null && <CompletionRing value={completion} />}
      <Icon of="chevRight" size={12} />
    </button>
  )
}

/** Without analytics, only whom a restricted page let in. */
export function RecordedViewers({ recorded }: Pick<PublishStats, 'recorded'>) {
  const t = useTexts('artifacts')
  return (
    <table className="recorded-viewers">
      <thead>
        <tr>
          <th>{t('stats.viewers.email')}</th>
          <th>{t('stats.viewers.lastSeen')}</th>
        </tr>
      </thead>
      <tbody>
        {recorded.map(({ email, lastSeen }) => (
          <tr key={email}>
            <td className="cut" title={email}>
              {email}
            </td>
            <td title={formatDateTime(lastSeen)}>{relativeTimeAgo(lastSeen) ?? '—'}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
