/** What the signed-in account may still spend, for all screens that speak of it. */
import { useMemo } from 'react'
import { setCurrentPlanTier } from '../../../lib/hosted/plan-signals'
import { onOrganizationChange } from '../../../lib/organization/organizationChanges'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { createStore, useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { fetchHubUsage } from '../../api/hub'
import type { UsageContextValue } from './usage'
import { postUsageEvents, watchSpender } from './usage-events'
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import { readUserClaims } from '../../lib/account/user'
import { deepEqualJson } from '../../../../shared/deep-equal'
import { parsePlanUsage } from '../../lib/usage/plan-usage'
import { readUsage, type UsageRecord } from '../../lib/usage/usage-record'
import { inFlightIds } from '../store/work'
import { planningProviderType, settings } from '../data/settings'

const POLL_EVERY_MS = 30_000
const UNREACHABLE: UsageRecord = { reachable: false }

export const accountUsage = createStore<UsageRecord | null>(null)

/** Null while nobody is signed in. */
let subject: string | null = null
/** Grows when somebody else signs in: figures that were asked for before are not theirs. */
let generation = 0
/** The one that the shown figures are from. */
let shownOf = 0

async function refreshUsage(): Promise<void> {
  const asked = generation
  const answer = subject === null ? UNREACHABLE : readUsage(await fetchHubUsage())
  if (asked !== generation) return
  const before = accountUsage.get()
  // The last figures are better than none.
  const next = answer.reachable || !before?.reachable || subject === null ? answer : before
  if (deepEqualJson(before, next)) return
  accountUsage.set(next)
  if (shownOf === asked) postUsageEvents(before, next)
  shownOf = asked
  setCurrentPlanTier(parsePlanUsage(next)?.tier)
}

async function followAccount(): Promise<void> {
  generation += 1
  const asked = generation
  const token = await host.getAccessToken().catch(() => null)
  if (asked !== generation) return
  subject = readUserClaims(token)?.sub ?? null
  await refreshUsage()
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchUsage(): () => void {
  const look = () => {
    if (subject !== null && isWindowVisible()) void refreshUsage()
  }
  const timer = setInterval(look, POLL_EVERY_MS)
  let running = inFlightIds.get().size
  const ends = [
    watchSpender(),
    host.onVerdileAuthChanged(() => void followAccount()),
    onOrganizationChange(() => void followAccount()),
    onWindowVisibilityChange(look),
    // A turn has ended, and has cost something.
    inFlightIds.subscribe(() => {
      const { size } = inFlightIds.get()
      if (size < running) look()
      running = size
    }),
    onEvent(window, 'focus', look),
  ]
  void followAccount()
  return endAll([() => clearInterval(timer), ...ends])
}

export function useAccountUsage(): UsageContextValue {
  const shown = useStore(accountUsage)
  const providerType = planningProviderType(useStore(settings))
  return useMemo(
    () => ({ usage: shown, providerType, refresh: () => void refreshUsage() }),
    [shown, providerType],
  )
}
