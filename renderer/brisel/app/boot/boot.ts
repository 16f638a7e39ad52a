import { isNoted, note } from '../../../lib/noted'
import { pause } from '../../../lib/pause'
import { createStore } from '../../../lib/store'
import { replayModelSettings, syncProviderSettings } from '../../../lib/sync-settings'
import { host } from '../../../platform/host'
import { reportUpdateJournal, trackBootScreenResolved } from '../../lib/analytics'
import {
  resolveDocsEnabled,
  setArtifactWebsitesEnabled,
  setDocsEnabled,
  setDraftLinksEnabled,
  setLiveAppsEnabled,
  setOrgMode,
} from '../../lib/feature-flags'
import { refreshHealth } from '../../state/store/server'
import {
  finishBootSetup,
  isInstalled,
  minimumSplashDelay,
  resolveBootTarget,
  type BootDecision,
  type BootTarget,
} from './boot-target'

const BOOT_MIN_SPLASH_MS = 1600
/** What the App takes at most from its drawing to its first picture. */
const REHEARSAL_MS = 250
const BOOTED_KEY = 'vekko.booted'
const CONSENT_KEY = 'vekko.termsConsent'

export type BootState = 'loading' | 'setupError' | BootTarget

/** A hosted page belongs to somebody who is signed in. */
const isWebSignedIn = async (): Promise<boolean> =>
  host.isWeb && Boolean(await host.getAccessToken().catch(() => null))

function applyFeatures(decision: BootDecision): void {
  const orgMode = decision.orgMode ?? host.isWeb
  setOrgMode(orgMode)
  setLiveAppsEnabled(decision.liveApps)
  setDraftLinksEnabled(decision.draftLinks)
  setArtifactWebsitesEnabled(decision.artifactWebsites)
  setDocsEnabled(resolveDocsEnabled(decision.docsEnabled, orgMode))
}

/** The App's first picture has the person's own greeting and title. Both come with the App, which is loading. */
async function recallLook(): Promise<void> {
  const { recallSettings } = await import('../../state/data/settings')
  recallSettings()
}

async function loadLists(recalled: Promise<void>): Promise<void> {
  const [{ refreshData }] = await Promise.all([import('../../state/data/refresh'), recalled])
  await refreshData()
}

async function decide(): Promise<BootTarget> {
  const startedAt = performance.now()
  const hasBootedBefore = isNoted(BOOTED_KEY)
  const decision = await resolveBootTarget(host, isNoted(CONSENT_KEY), await isWebSignedIn())
  applyFeatures(decision)
  const isAppNext = decision.target === 'terminal'
  // Who can't have it can't have the App either, and is told so there.
  const recalled = isAppNext ? recallLook().catch(() => undefined) : undefined
  // The App's first picture then shows what there is.
  if (recalled) void loadLists(recalled).then(() => prepareApp('drawn'))
  void trackBootScreenResolved(decision.target)
  void reportUpdateJournal()
  const elapsed = performance.now() - startedAt
  const delay = minimumSplashDelay(host.isWeb, hasBootedBefore, elapsed, BOOT_MIN_SPLASH_MS)
  const endsAt = performance.now() + delay
  await Promise.all([recalled, pause(delay - REHEARSAL_MS)])
  if (isAppNext) prepareApp('behind')
  await pause(endsAt - performance.now())
  note(BOOTED_KEY)
  return decision.target
}

/** Which screen the window shows until the App is there. */
export const bootState = createStore<BootState>('loading')

/**
 * How far the App is while the welcome is on the screen: first it is drawn, bit by bit, then it lives
 * behind the welcome, so that nothing is left to do when that ends.
 */
export const appStage = createStore<'away' | 'drawn' | 'behind'>('away')

function prepareApp(stage: 'drawn' | 'behind'): void {
  if (appStage.get() !== 'behind') appStage.set(stage)
}

/** Once for each load of the page. */
export async function boot(): Promise<void> {
  bootState.set(await decide())
}

/** Models that were chosen before there was a server to take them. */
let deferredModels: readonly string[] | null = null

export async function completeSetup(): Promise<void> {
  const { next, clearDeferred } = await finishBootSetup(
    {
      readSettings: host.readSettings,
      syncSettingsToDb: syncProviderSettings,
      replayModels: replayModelSettings,
    },
    deferredModels,
  )
  if (clearDeferred) deferredModels = null
  void refreshHealth()
  bootState.set(next)
}

export async function completeOnboarding(modelLines?: readonly string[] | null): Promise<void> {
  deferredModels = modelLines ?? null
  note(CONSENT_KEY)
  const installed = await isInstalled(host).catch(() => false)
  if (installed) await completeSetup()
  else bootState.set('setup')
}
