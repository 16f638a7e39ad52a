import type { Ask, PushChannel, RequestChannel } from '../../shared/ipc-channels'
import type { RendererAccountSession } from '../../shared/ipc-records'
import { VEKKOTRON, VEKKOTRON_BROWSER } from '../../shared/vekkotron'
import type {
  BuildOffers,
  Members,
  Offered,
  VekkotronBridge,
  VekkotronBrowser,
} from '../../shared/vekkotron'
import type { PageBridge } from '../../shell/types'

/** What the main process fixes for one load of the page. */
export interface VekkotronValues {
  readonly serverPort: number | null
  readonly codeControlPlaneOrigin: string | null
  readonly codeModeAvailable: boolean
  /** The hosted service's own pages, of the environment that people sign in to. */
  readonly consoleOrigin: string
  /** Where they sign in, and where the pictures of their organisations are. */
  readonly identityOrigin: string
  readonly supportsInAppBrowser: boolean
  readonly accountSession: RendererAccountSession
  readonly offers: BuildOffers
}

/**
 * Puts `vekkotron` on the page. Only this function's text reaches the page, so it uses nothing of
 * this module: the tables of members come in as arguments.
 */
function exposeVekkotron(
  bridge: PageBridge,
  members: typeof VEKKOTRON,
  paneMembers: typeof VEKKOTRON_BROWSER,
): void {
  const values = bridge.values as unknown as VekkotronValues
  const ask = <Channel extends RequestChannel>(channel: Channel) =>
    ((...args: readonly unknown[]) => bridge.request(channel, ...args)) as Ask<Channel>
  const listen = (channel: PushChannel) => (listener: (...payload: readonly unknown[]) => void) =>
    bridge.subscribe(channel, (...payload) => listener(...payload))
  const offer = <Table extends Members>({ asks, hears }: Table) =>
    Object.fromEntries([
      ...Object.entries(asks).map(([name, channel]) => [name, ask(channel)]),
      ...Object.entries(hears).map(([name, channel]) => [name, listen(channel)]),
    ]) as Offered<Table>

  const navigate = ask('browser:navigate')
  const browser: VekkotronBrowser = {
    ...offer(paneMembers),
    back: (sessionId) => navigate(sessionId, 'back'),
    forward: (sessionId) => navigate(sessionId, 'forward'),
    reload: (sessionId) => navigate(sessionId, 'reload'),
  }
  const offered = offer(members)
  const decideOwnership = ask('account:ownership-decide')

  const vekkotron: VekkotronBridge = {
    ...offered,
    serverPort: values.serverPort,
    codeControlPlaneOrigin: values.codeControlPlaneOrigin,
    codeModeAvailable: values.codeModeAvailable,
    consoleOrigin: values.consoleOrigin,
    identityOrigin: values.identityOrigin,
    accountSession: values.accountSession,
    offers: values.offers,
    supportsDocumentPreview: true,
    supportsInAppBrowser: values.supportsInAppBrowser,
    ...(values.supportsInAppBrowser ? { browser: Object.freeze(browser) } : {}),
    verdileFinalizeChosen: (organizationId) => offered.verdileFinalize(organizationId, true),
    decideAccountOwnership: (accountId, keepExisting) =>
      decideOwnership({ accountId, keepExisting }),
    getPlatform: () => bridge.platform,
    getPathForFile: (file) => bridge.pathForFile(file),
  }
  Object.defineProperty(globalThis, 'vekkotron', {
    value: Object.freeze(vekkotron),
    enumerable: true,
  })
}

const TABLES = [VEKKOTRON, VEKKOTRON_BROWSER].map((table) => JSON.stringify(table)).join()

/** The body of the window's start-up script: what the shell runs before any script of the page. */
export const VEKKOTRON_SOURCE = `(${exposeVekkotron.toString()})(bridge, ${TABLES})`

/** The values that come from the environment alone. */
export function codeModeValues(
  env: Readonly<Record<string, string | undefined>>,
): Pick<VekkotronValues, 'codeControlPlaneOrigin' | 'codeModeAvailable'> {
  return {
    codeControlPlaneOrigin: env.BRISEL_CODE_CONTROL_PLANE_URL?.trim() || null,
    // The deployment's switch, apart from the person's own choice.
    codeModeAvailable: env.BRISEL_CODE_MODE_AVAILABLE !== 'false',
  }
}
