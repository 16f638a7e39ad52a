/*
 * Shows the switch for collecting page statistics, together with what went wrong in loading or
 * saving it. Everything is drawn from the stats controller's store, and the switch and the retry
 * link act only through that controller. The store has one error field, whose meaning depends on
 * data: without data it is shown as a failed load, with data as a failed save.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Spinner } from '../../../ui'
import { usageActionUrl } from '../../lib/usage/usage-links'
import { USAGE_ACTIONS } from '../../lib/usage/usage-texts'
import { useOpenBilling } from '../../state/account/plan-upgrade'
import { useUsageContext } from '../../state/account/usage'
import { statsFailureOf, type StatsController, type StatsError } from '../../state/publishing/stats'
import { SettingToggleRow } from '../common/SettingToggleRow'
import '../common/common.css'
import './publish.css'

/** Whether it is written down who opens a page, and for how long they stay. */
export function AnalyticsCollectToggle({ stats }: { readonly stats: StatsController }) {
  const t = useTexts('artifacts')
  // The switch keeps no state of its own. It shows data.tracking, so it moves only when the store
  // does, and it is disabled until data is there and while trackingBusy holds.
  const { data, loading, error, trackingBusy } = useStore(stats.state)
  const failure = error && statsFailureOf(error)
  return (
    <>
      <SettingToggleRow
        label={t('analytics.collect')}
        hint={t('analytics.collectHint')}
        checked={data?.tracking === true}
        disabled={!data || trackingBusy}
        onChange={(tracking) => void stats.setTracking(tracking)}
      />
      {!data && loading && (
        <output className="load-status">
          <Spinner />
          {t('analytics.loading')}
        </output>
      )}
      {!data && !loading && failure && (
        <p className="analytics-error" role="alert">
          {t('analytics.loadFailed')}{' '}
          {failure.message !== t('stats.errors.loadFailed') && failure.message}{' '}
          {failure.retry && (
            <button type="button" className="link" onClick={() => void stats.reload()}>
              {t('stats.retry')}
            </button>
          )}
        </p>
      )}
      {data && <AnalyticsSaveError error={error} />}
    </>
  )
}

/** Why the switch went back. */
export function AnalyticsSaveError({ error }: { readonly error: StatsError | null }) {
  const t = useTexts('artifacts')
  const openBilling = useOpenBilling()
  // An absent usage context or usage record counts as not being the billing owner.
  const isBillingOwner = useUsageContext()?.usage?.isBillingOwner === true
  // This return has to stay below the hooks, since React needs the same hooks in each render, with
  // or without an error.
  if (!error) return null
  // Missing credits are the one case that offers a way out, a button to billing. For other codes
  // the error's own message is shown, except for 'tracking_off', which has its own text.
  if (error.code !== 'credits_required') {
    const isOff = error.code === 'tracking_off'
    return (
      <p className="analytics-error" role="alert">
        {isOff ? t('analytics.errors.trackingOff') : error.message}
      </p>
    )
  }
  const url = usageActionUrl(USAGE_ACTIONS.addFunds, { isBillingOwner })
  return (
    <p className="analytics-error" role="alert">
      {t('analytics.errors.creditsRequired')}{' '}
      <button type="button" className="link" onClick={() => openBilling(url, 'viewer_analytics')}>
        {t('analytics.addCredits')}
      </button>
    </p>
  )
}
