/*
 * Decides which screen the window starts on, and leads on from onboarding through setup. The
 * decision is held in module state and shared by later mounts; feature flags are applied and the
 * splash delay has passed before the target is given out. Onboarding leaves its model lines in a
 * module variable, where finishing the setup finds them. Two notes in localStorage carry over to
 * the next start.
 */
import { useEffect, useState } from 'react'
import { host } from '../../../platform/host'
import {
  resolveDocsEnabled,
  setArtifactWebsitesEnabled,
  setDocsEnabled,
  setDraftLinksEnabled,
  setLiveAppsEnabled,
  setOrgMode,
} from '../../lib/feature-flags'
import {
  finishBootSetup,
  isInstalled,
  minimumSplashDelay,
  resolveBootTarget,
  type BootDecision,
  type BootTarget,
} from './boot-target'

const BOOT_MIN_SPLASH_MS = 1600
const BOOTED_KEY = 'vekko.booted'
const CONSENT_KEY = 'vekko.termsConsent'

export type BootState = 'loading' | 'setupError' | BootTarget

function isNoted(key: string): boolean {
  try {
    return localStorage.getItem(key) === 'true'
  } catch {
    // Storage that throws counts as not noted, so the start goes on as if for the first time.
    return false
  }
}

function note(key: string): void {
  try {
    localStorage.setItem(key, 'true')
  } catch {
    // The next start then asks again.
  }
}

/** A hosted page belongs to somebody who is signed in. */
const isWebSignedIn = async (): Promise<boolean> =>
  host.isWeb && Boolean(await host.getAccessToken().catch(() => null))

function applyFeatures(decision: BootDecision): void {
  // Only null or undefined falls back to the kind of host; an explicit false stays false. The docs
  // flag below is worked out from this result, not from the raw decision.
  const orgMode = decision.orgMode ?? host.isWeb
  setOrgMode(orgMode)
  setLiveAppsEnabled(decision.liveApps)
  setDraftLinksEnabled(decision.draftLinks)
  setArtifactWebsitesEnabled(decision.artifactWebsites)
  setDocsEnabled(resolveDocsEnabled(decision.docsEnabled, orgMode))
}

async function decide(): Promise<BootTarget> {
  const startedAt = performance.now()
  // Must be read before the note is written below, or a first start would pass for a repeated one.
  const hasBootedBefore = isNoted(BOOTED_KEY)
  const decision = await resolveBootTarget(host, isNoted(CONSENT_KEY), await isWebSignedIn())
  applyFeatures(decision)
  // Time spent on the decision is handed over too: after 600 ms, minimumSplashDelay gets 600
  // beside the minimum of 1600.
  const elapsed = performance.now() - startedAt
  const delay = minimumSplashDelay(host.isWeb, hasBootedBefore, elapsed, BOOT_MIN_SPLASH_MS)
  await new Promise((resolve) => setTimeout(resolve, delay))
  note(BOOTED_KEY)
  return decision.target
}

/** One boot for each load of the page, however often its root is mounted. */
let decided: Promise<BootTarget> | null = null

/** Settings that were chosen before there was a server to take them. */
let deferredModels: readonly string[] | null = null

async function finishSetup(): Promise<BootState> {
  const { next, clearDeferred } = await finishBootSetup(
    {
      readSettings: host.readSettings,
      syncSettingsToDb: async () => undefined,
      replayModels: async () => true,
    },
    deferredModels,
  )
  // The lines are kept until the setup says they can go, so a later completeSetup hands over the
  // same ones.
  if (clearDeferred) deferredModels = null
  return next
}

async function afterOnboarding(modelLines?: readonly string[] | null): Promise<BootState> {
  deferredModels = modelLines ?? null
  note(CONSENT_KEY)
  // A check that fails counts as not installed, which leads to the setup screen.
  const installed = await isInstalled(host).catch(() => false)
  return installed ? finishSetup() : 'setup'
}

export interface Boot {
  readonly state: BootState
  readonly completeOnboarding: (modelLines?: readonly string[] | null) => Promise<void>
  readonly completeSetup: () => Promise<void>
}

/** Which screen the window shows until the App is there. */
export function useBoot(): Boot {
  const [state, setState] = useState<BootState>('loading')
  useEffect(() => {
    // Effects run twice under StrictMode in development, and the root may mount again; both then
    // wait for the same promise.
    decided ??= decide()
    let isMounted = true
    void decided.then((target) => {
      if (isMounted) setState(target)
    })
    return () => {
      isMounted = false
    }
  }, [])
  return {
    state,
    completeOnboarding: async (lines) => setState(await afterOnboarding(lines)),
    completeSetup: async () => setState(await finishSetup()),
  }
}
