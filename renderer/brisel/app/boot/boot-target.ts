/** Where the boot leads, decided from what the desktop and the local server tell. */
import type { ServerDiagnostics } from '../../../../shared/ipc-records'
import type { ConfiguredState } from '../../../platform/host/server'

export type BootTarget = 'auth' | 'setup' | 'terminal'

export interface BootDecision {
  readonly target: BootTarget
  /** Null when the server could not be asked. */
  readonly orgMode: boolean | null
  readonly liveApps: boolean
  readonly draftLinks: boolean
  readonly artifactWebsites: boolean
  readonly docsEnabled?: boolean
}

export interface BootHost {
  readonly readSettings: () => Promise<Readonly<Record<string, string>>>
  readonly checkConfigured: () => Promise<ConfiguredState>
  readonly serverDiagnostics: () => Promise<ServerDiagnostics>
  readonly checkInstall: () => Promise<{
    readonly vekkoInstalled: boolean
    readonly serverDepsReady: boolean
  }>
  readonly awaitBootReady: () => Promise<void>
}

const UNKNOWN: BootDecision = {
  target: 'auth',
  orgMode: null,
  liveApps: false,
  draftLinks: false,
  artifactWebsites: false,
}

export async function isInstalled(host: Pick<BootHost, 'checkInstall'>): Promise<boolean> {
  const { vekkoInstalled, serverDepsReady } = await host.checkInstall()
  return vekkoInstalled && serverDepsReady
}

/** A server that was ended on purpose may only be on its way up again, as after a sign-out. */
const COMES_BACK_MS = 2000

const isDown = ({ running, starting }: ServerDiagnostics) => !running && !starting

/** Whether nobody will start the server by itself: it failed, or the person has stopped it. */
async function isServerAway({ serverDiagnostics }: BootHost): Promise<boolean> {
  const found = await serverDiagnostics()
  if (!isDown(found)) return false
  if (found.lastError !== null || found.lastStopIntentional === false) return true
  if (found.lastStopIntentional === null) return false
  await new Promise((resolve) => setTimeout(resolve, COMES_BACK_MS))
  return isDown(await serverDiagnostics())
}

/** Never fails: what cannot be found out leads to the first screen, from which everything works. */
export async function resolveBootTarget(
  host: BootHost,
  hasLocalConsent: boolean,
  isSignedIn: boolean,
): Promise<BootDecision> {
  try {
    const [settings, state] = await Promise.all([host.readSettings(), host.checkConfigured()])
    const { docsEnabled } = state
    const flags = {
      orgMode: Boolean(state.orgMode),
      liveApps: state.liveApps === true,
      draftLinks: state.draftLinks === true,
      artifactWebsites: state.artifactWebsites === true,
      ...(typeof docsEnabled === 'boolean' && { docsEnabled }),
    }
    const hasConsent = settings['VEKKO_TERMS_CONSENT'] === 'true' || hasLocalConsent || isSignedIn
    // Whoever went through the first run here finds their tasks, and why the server is away.
    const isSetUp = state.configured || (hasLocalConsent && (await isServerAway(host)))
    if (!hasConsent || !isSetUp) return { ...flags, target: 'auth' }
    if (!(await isInstalled(host))) return { ...flags, target: 'setup' }
    await host.awaitBootReady()
    return { ...flags, target: 'terminal' }
  } catch {
    return UNKNOWN
  }
}

export interface SetupOperations {
  readonly readSettings: BootHost['readSettings']
  /** Takes lines of KEY=VALUE. */
  readonly syncSettingsToDb: (lines: readonly string[]) => Promise<unknown>
  readonly replayModels: (lines: readonly string[]) => Promise<boolean>
}

export interface SetupOutcome {
  readonly next: 'terminal' | 'setupError'
  readonly clearDeferred: boolean
}

/**
 * Gives the server what was chosen before it was installed. Chosen models that do not reach it are
 * worth a word; the rest can be set later.
 */
export async function finishBootSetup(
  { readSettings, syncSettingsToDb, replayModels }: SetupOperations,
  deferredModels: readonly string[] | null,
): Promise<SetupOutcome> {
  const hasDeferred = Boolean(deferredModels?.length)
  const failed = { next: 'setupError', clearDeferred: false } as const
  try {
    const settings = Object.entries((await readSettings()) ?? {})
    await syncSettingsToDb(settings.map(([key, value]) => `${key}=${value}`))
    if (hasDeferred && !(await replayModels(deferredModels ?? []))) return failed
    return { next: 'terminal', clearDeferred: true }
  } catch {
    return hasDeferred ? failed : { next: 'terminal', clearDeferred: false }
  }
}

/** The welcome is seen before it goes, except by those who come back to a hosted page. */
export const minimumSplashDelay = (
  isWeb: boolean,
  hasBootedBefore: boolean,
  elapsedMs: number,
  minimumMs: number,
): number => (isWeb && hasBootedBefore ? 0 : Math.max(0, minimumMs - elapsedMs))
