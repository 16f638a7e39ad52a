/**
 * Hosted models that money keeps from somebody. They may be free again once the person comes back from
 * paying for them, or when the account's figures change.
 */
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import {
  billingReturnPollInterval,
  billingReturnWatchActive,
  billingReturnWatchSnapshot,
  disarmBillingReturnWatch,
  noteWindowBlur,
  noteWindowFocus,
  onBillingReturnWatchChange,
  setBillingReturnPollStart,
} from '../../../lib/hosted/plan-signals'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { canRefreshScope } from '../../lib/models/catalog-refresh'
import { usageSignature } from '../../lib/usage/usage-record'
import { accountUsage } from './account-usage'
import { refreshModels, settings } from '../data/settings'

const MONEY_REASONS: ReadonlySet<unknown> = new Set([
  'wallet_empty',
  'included_allowance_exhausted',
  'model_not_in_tier',
  'window_allowance_exhausted',
])
const LOOK_AGAIN_AFTER_MS = 300_000

function areModelsBlocked(): boolean {
  const { modelEnabled = {}, modelDisabledReasons = {}, recommendedModels } = settings.get()
  const hosted = recommendedModels?.[HOSTED_PROVIDER] ?? []
  const ids = hosted.length > 0 ? hosted : Object.keys(modelEnabled)
  return ids.some((id) => {
    const reason = modelDisabledReasons[id]
    return modelEnabled[id] === false && (!reason || MONEY_REASONS.has(reason))
  })
}

const refresh = (): void => void refreshModels('quorl')

/** Begins when the App mounts. Gives back how to end it. */
export function watchBlockedModels(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let lookedAt = Number.NEGATIVE_INFINITY
  const stop = () => {
    clearTimeout(timer)
    timer = undefined
  }
  const schedule = () => {
    if (timer !== undefined || !billingReturnWatchActive()) return
    const now = Date.now()
    const start = billingReturnWatchSnapshot().pollStart ?? now
    setBillingReturnPollStart(start)
    const delay = billingReturnPollInterval(now - start)
    if (delay === null) return disarmBillingReturnWatch()
    timer = setTimeout(() => {
      timer = undefined
      refresh()
      schedule()
    }, delay)
  }
  const follow = () => {
    if (!areModelsBlocked()) disarmBillingReturnWatch()
    if (!billingReturnWatchActive()) stop()
    else if (document.hasFocus()) schedule()
  }
  const onFocus = () => {
    if (!areModelsBlocked()) return
    noteWindowFocus()
    if (billingReturnWatchActive()) {
      stop()
      refresh()
      schedule()
    } else if (canRefreshScope('quorl') && Date.now() - lookedAt >= LOOK_AGAIN_AFTER_MS) {
      lookedAt = Date.now()
      refresh()
    }
  }
  const onBlur = () => {
    noteWindowBlur()
    stop()
  }
  let signature = usageSignature(accountUsage.get())
  const onUsage = () => {
    const next = usageSignature(accountUsage.get())
    if (next === null || next === signature) return
    if (signature !== null && canRefreshScope('quorl')) refresh()
    signature = next
  }
  return endAll([
    stop,
    onBillingReturnWatchChange(follow),
    settings.subscribe(follow),
    accountUsage.subscribe(onUsage),
    onEvent(window, 'focus', onFocus),
    onEvent(window, 'blur', onBlur),
  ])
}
