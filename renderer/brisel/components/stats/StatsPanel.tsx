/*
 * Lays out the side panel with the analytics of one publication. The panel loads through the stats
 * controller and reads the outcome from its store, choosing between skeleton, failure and body.
 * Once data is there it stays visible while errors appear above it. The smaller parts subscribe to
 * the same store for their own busy flags and call the controller to change anything, so no copy
 * of the figures is kept here.
 */
import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { useStore } from '../../../lib/store'
import { Button, IconButton } from '../../../ui'
import { relativeTimeAgo } from '../../lib/relative-time'
import type { PublishStats } from '../../lib/sharing/stats'
import { formatPercent, formatStatsDuration } from '../../lib/sharing/stats-format'
import { confirm } from '../../state/dialogs'
import type { PublishState } from '../../state/publishing/publication'
import { isSaveFailure, statsFailureOf, type StatsController } from '../../state/publishing/stats'
import { PanelGuide } from '../common/PanelGuide'
import { AnalyticsSaveError } from '../publish/AnalyticsCollectToggle'
import { PageTimeBars } from './PageTimeBars'
import { StatsFailure, StatsPart, StatsSkeleton } from './parts'
import { StatsChart } from './StatsChart'
import { RecordedViewers, ViewerRows } from './ViewerRows'
import '../comments/comments.css'
import './stats.css'

/**
 * Only the access fields of the publication are needed; they decide which text explains an empty
 * viewer list.
 */
interface StatsPanelProps {
  readonly stats: StatsController
  readonly publication: Pick<PublishState, 'accessMode' | 'accessLoaded'>
  readonly onClose: () => void
}

/** Who opened a shared page, and for how long they stayed. */
export function StatsPanel({ stats, publication, onClose }: StatsPanelProps) {
  const t = useTexts('artifacts')
  const { data, loading, error } = useStore(stats.state)
  // Loads on mount and again when another controller is passed. The void matters: an effect may
  // return only a cleanup function, and a promise would be mistaken for one.
  useEffect(() => void stats.reload(), [stats])
  // Falsy when there is no error. With data present the failure is shown with retry forced to
  // false; without data it appears only once loading has ended, with a way to try again. Failures
  // to save get their own message, but only beside data.
  const reading = error && statsFailureOf(error)
  return (
    <>
      <header className="side-panel-head">
        <h3>{t('stats.title')}</h3>
        <IconButton of="close" size="sm" label={t('stats.close')} onClick={onClose} />
      </header>
      <div className="side-panel-body stats">
        {data && error && isSaveFailure(error) && <AnalyticsSaveError error={error} />}
        {data && error && reading && !isSaveFailure(error) && (
          <StatsFailure reading={{ ...reading, retry: false }} />
        )}
        {data && <StatsBody data={data} stats={stats} publication={publication} />}
        {!data && reading && !loading && (
          <StatsFailure reading={reading} onRetry={() => void stats.reload()} />
        )}
        {!data && (loading || !reading) && <StatsSkeleton />}
      </div>
    </>
  )
}

interface StatsBodyProps extends Omit<StatsPanelProps, 'onClose'> {
  readonly data: PublishStats
}

function StatsBody(props: StatsBodyProps) {
  usePassingTime()
  const { data, stats } = props
  const t = useTexts('artifacts')
  // Without views there is nothing to chart, so the body is a single guide: either nobody came
  // yet, or collecting is off and can be turned on.
  if (!data.hasViews) {
    return data.tracking ? (
      <PanelGuide title={t('stats.noViews')} text={t('stats.noViewsHint')} />
    ) : (
      <AnalyticsOff stats={stats} />
    )
  }
  // Figures collected earlier remain on display after tracking is turned off; the offer to turn it
  // on again then stands above them.
  return (
    <>
      {!data.tracking && <AnalyticsOff stats={stats} />}
      <Metrics data={data} />
      {data.sections.length > 0 && (
        <StatsPart title={t('stats.pages.title')}>
          <PageTimeBars bars={data.sections} mode="avg" label={t('stats.pages.audienceChart')} />
        </StatsPart>
      )}
      <Viewers {...props} />
      <StatsPart title={t('stats.chartTitle')}>
        <StatsChart daily={data.daily} />
        <p className="stats-note">{t('stats.daysInUtc')}</p>
      </StatsPart>
      <PanelGuide placement="bottom" title={t('stats.guide.title')} text={t('stats.guide.body')} />
      <Advanced stats={stats} />
    </>
  )
}

function AnalyticsOff({ stats }: Pick<StatsPanelProps, 'stats'>) {
  const t = useTexts('artifacts')
  // Disables the button while a change of the setting is under way, so a second press cannot start
  // another.
  const { trackingBusy } = useStore(stats.state)
  return (
    <PanelGuide title={t('stats.off.title')} text={t('stats.off.body')}>
      <Button
        size="sm"
        variant="primary"
        disabled={trackingBusy}
        onClick={() => void stats.setTracking(true)}
      >
        {t('stats.off.turnOn')}
      </Button>
    </PanelGuide>
  )
}

function Metrics({ data }: Pick<StatsBodyProps, 'data'>) {
  const t = useTexts('artifacts')
  const { totalViews, lastViewed, viewerCount, avgSeconds, completion } = data
  const time = relativeTimeAgo(lastViewed)
  // A null value drops its entry from the list. Zero viewers are turned into null and vanish,
  // whereas zero views stay as 0. Completion is compared with null explicitly so that a share of 0
  // is still shown as a percentage.
  const metrics = [
    ['views', totalViews, time ? t('stats.metrics.lastViewedHint', { time }) : undefined],
    ['viewers', viewerCount || null],
    ['avgTime', avgSeconds && formatStatsDuration(avgSeconds)],
    ['completion', completion === null ? null : formatPercent(completion)],
  ] as const
  return (
    <dl className="metrics">
      {metrics.map(
        ([name, value, hint]) =>
          value !== null && (
            <div key={name}>
              <dt>{t(`stats.metrics.${name}`)}</dt>
              <dd title={hint}>{value}</dd>
            </div>
          ),
      )}
    </dl>
  )
}

/**
 * Prefers the tracked viewers, then falls back to the recorded ones, then to a note. The two lists
 * are never mixed, and the count in the heading covers tracked viewers only.
 */
function Viewers({ data, stats, publication }: StatsBodyProps) {
  const t = useTexts('artifacts')
  const { viewer } = useStore(stats.state)
  const { viewers, recorded, tracking, sections } = data
  const { accessMode, accessLoaded } = publication
  // Waits for accessLoaded, so the note about restricted pages does not appear on the strength of
  // an access mode that has not been loaded yet.
  const isOpenToAll = accessMode !== 'restricted' && accessLoaded && !tracking
  const count = viewers.length
  return (
    <StatsPart
      title={t('stats.activity.title')}
      aside={count > 0 ? t('stats.activity.viewerCount', { count }) : undefined}
    >
      {count > 0 ? (
        <ViewerRows viewers={viewers} outline={sections} opened={viewer} stats={stats} />
      ) : recorded.length > 0 ? (
        <RecordedViewers recorded={recorded} />
      ) : (
        <p className="stats-note">
          {t(isOpenToAll ? 'stats.viewers.restrictedOnly' : 'stats.viewers.none')}
        </p>
      )}
    </StatsPart>
  )
}

function Advanced({ stats }: Pick<StatsPanelProps, 'stats'>) {
  const t = useTexts('artifacts')
  const { deleting } = useStore(stats.state)
  // Nothing is deleted by the press itself: the deletion is handed to the dialog as act, and the
  // button is disabled through the store's deleting flag.
  const ask = () =>
    void confirm({
      title: t('stats.delete.title'),
      message: t('stats.delete.message'),
      confirmLabel: t('stats.delete.confirm'),
      destructive: true,
      act: () => stats.deleteAnalytics(),
    })
  return (
    <details className="stats-advanced">
      <summary>{t('stats.advanced')}</summary>
      <p className="stats-note">{t('stats.delete.hint')}</p>
      <Button size="sm" variant="danger" disabled={deleting} onClick={ask}>
        {t('stats.delete.action')}
      </Button>
    </details>
  )
}
