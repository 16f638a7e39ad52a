import type { InstallStatus, ServerDiagnostics } from '../../../shared/ipc-records'
import { asRecord, asText } from '../../../shared/json'
import { ask, member, nothing, tell } from './bridge'
import { askAtStart } from './fetch'
import { loopbackOrigin } from './origins'

export interface HostServerInfo {
  readonly running: boolean
  readonly starting: boolean
  readonly port: number | null
  readonly origin: string
  /** Changes when another server takes its place. */
  readonly startedAt?: number | null
}

/** What the local server tells of itself before anyone is signed in. */
export interface ConfiguredState {
  readonly configured: boolean
  readonly provider: string
  readonly orgMode?: boolean
  readonly liveApps?: boolean
  readonly draftLinks?: boolean
  readonly artifactWebsites?: boolean
  readonly docsEnabled?: boolean
}

/** A hosted page has no port when its server uses the scheme's own. */
const pagePort = (): number | null => Number(window.location.port) || null

const cannotRun = () => ({ running: false, error: 'unsupported' }) as const

async function serverInfo(): Promise<HostServerInfo> {
  const info = await member('serverInfo')?.()
  if (!info) {
    return { running: true, starting: false, port: pagePort(), origin: window.location.origin }
  }
  return {
    running: Boolean(info.running),
    starting: Boolean(info.starting),
    port: info.port ?? null,
    origin: info.origin || loopbackOrigin(info.port),
    startedAt: info.startedAt,
  }
}

const diagnosticsOfHostedServer = (): ServerDiagnostics => ({
  running: true,
  starting: false,
  port: pagePort(),
  lastError: null,
  lastErrorKind: null,
  portHolderPid: null,
  lastExitCode: null,
  lastStartAt: null,
  recentLog: '',
  lastStopIntentional: null,
})

async function installFromServer(): Promise<InstallStatus> {
  const answer = await askAtStart('/api/v1/settings/install-status')
  const status = asRecord(answer)
  return {
    vekkoInstalled: Boolean(status['vekkoInstalled']),
    serverDepsReady: Boolean(status['serverDepsReady']),
  }
}

async function configuredFromHealth(): Promise<ConfiguredState> {
  const answer = await askAtStart('/api/v1/health/')
  const health = asRecord(answer)
  const { provider, docs_enabled: docsEnabled } = health
  return {
    configured: Boolean(health['config_ready']),
    provider: asText(provider),
    orgMode: Boolean(health['org_mode']),
    liveApps: health['live_apps'] === true,
    draftLinks: health['draft_links'] === true,
    artifactWebsites: health['artifact_websites'] === true,
    ...(typeof docsEnabled === 'boolean' && { docsEnabled }),
  }
}

const awaitBoot = tell('awaitBootReady')

/** The agent's server on this machine. */
export const server = {
  serverInfo,
  serverStart: ask('serverStart', cannotRun),
  serverStop: ask('serverStop', cannotRun),
  serverDiagnostics: ask('serverDiagnostics', diagnosticsOfHostedServer),
  restartServer: tell('restartServer'),
  checkInstall: ask('checkInstall', installFromServer),
  checkConfigured: async (): Promise<ConfiguredState> =>
    member('checkConfigured')?.() ?? configuredFromHealth(),
  /** Ends when the boot's server start and update poll have settled, whatever they came to. */
  awaitBootReady: (): Promise<void> => awaitBoot().catch(nothing),
}
