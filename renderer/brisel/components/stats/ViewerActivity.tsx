/*
 * Shows the visits of one opened viewer: where and with what device they came, and their time on
 * each page. The detail arrives through the opened record, so error, loading and an empty history
 * are settled before anything is drawn. A selection of one visit or all of them then decides both
 * the place line and the seconds merged into the outline for the bars.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Icon, Select, type IconName } from '../../../ui'
import {
  mergeSectionTimes,
  type AnalyticsViewer,
  type StatsSection,
  type Visit,
  type Whereabouts,
} from '../../lib/sharing/stats'
import { formatShortDateTime, formatStatsClock } from '../../lib/sharing/stats-format'
import { statsFailureOf, type OpenedViewer } from '../../state/publishing/stats'
import { PageTimeBars } from './PageTimeBars'
import { StatsFailure, StatsSkeleton } from './parts'
import './stats.css'

interface ViewerActivityProps {
  readonly opened: OpenedViewer
  readonly viewer: AnalyticsViewer
  readonly outline: readonly StatsSection[]
  readonly onRetry: () => void
}

/**
 * Option value for all visits together. It shares one value space with the visit ids, so it works
 * only as long as no visit has this id.
 */
const ALL = 'all'
/**
 * The empty key is the entry for devices that are not recognised, not for a real device name.
 */
const DEVICES = {
  desktop: ['computer', 'stats.devices.desktop'],
  mobile: ['phone', 'stats.devices.mobile'],
  tablet: ['phone', 'stats.devices.tablet'],
  '': ['computer', 'stats.devices.unknown'],
} as const satisfies Readonly<Record<string, readonly [IconName, string]>>

/**
 * Compares against the known names instead of indexing directly, so an unexpected value such as
 * "watch" gets the unknown entry and never undefined.
 */
const deviceOf = (device: string) =>
  DEVICES[device === 'desktop' || device === 'mobile' || device === 'tablet' ? device : '']

/** When somebody was there, with what, and what they read. */
export function ViewerActivity({ opened, viewer, outline, onRetry }: ViewerActivityProps) {
  const t = useTexts('artifacts')
  // Also used as the key of the bars below: another choice remounts them, which resets their tab
  // stop and tip.
  const [picked, setPicked] = useState(ALL)
  const { detail, error } = opened
  // Checked before the detail, so an error wins even if a detail is present.
  if (error) return <StatsFailure reading={statsFailureOf(error)} onRetry={onRetry} />
  if (!detail) return <StatsSkeleton label={t('stats.activity.loading')} compact />
  const { visits, last } = detail
  if (visits.length === 0) return <p className="stats-note">{t('stats.activity.noVisits')}</p>
  // Undefined for the choice of all visits, and also for an id that is no longer in the list. Both
  // then fall back to the whole history.
  const visit = visits.find(({ id }) => id === picked)
  const bars = mergeSectionTimes(outline, visit ? [visit] : visits)
  const name = viewer.email || t('stats.viewers.anonymous')
  // A picked visit without a readable start gets a dash, which keeps the label on the wording for
  // one visit. Without a picked visit this is undefined.
  const date = visit && (formatShortDateTime(visit.startedAt) || '—')
  return (
    <div className="viewer-activity">
      {visits.length > 1 && <VisitSelect visits={visits} value={picked} onPick={setPicked} />}
      <h4>{t('stats.activity.whereabouts')}</h4>
      <Place {...(visit ?? last)} />
      {bars.length > 0 && (
        <>
          <h4>{t('stats.pages.title')}</h4>
          <PageTimeBars
            key={picked}
            bars={bars}
            label={
              date
                ? t('stats.activity.visitChart', { name, date })
                : t('stats.activity.viewerChart', { name })
            }
          />
        </>
      )}
    </div>
  )
}

interface VisitSelectProps {
  readonly visits: readonly Visit[]
  readonly value: string
  readonly onPick: (id: string) => void
}

function VisitSelect({ visits, value, onPick }: VisitSelectProps) {
  const t = useTexts('artifacts')
  // Total over all visits, for the first option: visits of 60 and 30 seconds are summed up as 90.
  const seconds = visits.reduce((sum, visit) => sum + visit.seconds, 0)
  const all = { count: visits.length, time: formatStatsClock(seconds) }
  return (
    <Select
      size="sm"
      ariaLabel={t('stats.activity.visit')}
      value={value}
      onValueChange={onPick}
      options={[
        { value: ALL, label: t('stats.activity.allVisits', all) },
        ...visits.map((visit) => ({
          value: visit.id,
          label: t('stats.activity.visitOption', {
            date: formatShortDateTime(visit.startedAt) || '—',
            time: formatStatsClock(visit.seconds),
            device: t(deviceOf(visit.device)[1]),
          }),
        })),
      ]}
    />
  )
}

/**
 * Takes either a picked visit or the last known whereabouts. The device is always named, if only
 * as unknown, while system and location are left out when empty.
 */
function Place({ device, os, location }: Whereabouts) {
  const t = useTexts('artifacts')
  const [icon, label] = deviceOf(device)
  return (
    <p className="viewer-place">
      <span>
        <Icon of={icon} size={12} />
        {t(label)}
      </span>
      {os && (
        <span>
          <Icon of="appWindow" size={12} />
          {os}
        </span>
      )}
      {location && (
        <span className="cut" title={location}>
          <Icon of="globe" size={12} />
          {location}
        </span>
      )}
    </p>
  )
}
