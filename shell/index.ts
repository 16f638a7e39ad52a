/*
 * Brings up two local servers, the origin for the app's own files and the relay for API requests,
 * then a browser whose routes send the app's host names to them. The servers come first because
 * the browser's routes need their ports. Both read shared variables through functions at each
 * request, so page content and the API hook can change while they run. The returned object opens
 * windows, swaps the hook and shuts everything down.
 */
import { accessSync, constants, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SERVER_ALIAS } from '../shared/app-origin'
import { folderPath } from './application'
import { createDownloads } from './downloads'
import { startEngine } from './browser/engine'
import { hostPageFiles, type HostPageContent } from './host-page/files'
import { createOsServices } from './os'
import { APP_HOST, HOST_PAGE_HOST, startOwnOrigin } from './own-origin'
import { createPartitions } from './partition'
import { removePartitions } from './partition-files'
import { startRelay } from './relay'
import type { RequestHook, Shell, ShellOptions } from './types'
import { createViewRegistry } from './view/registry'
import { watchUnseenRequests } from './view/unseen-requests'
import { openAppWindow } from './window/window'

/** Starts the desktop side of the app: an installed browser that shows our pages in our windows. */
export async function startShell(options: ShellOptions): Promise<Shell> {
  const { apiPort, closed = { ports: [], domains: [], hosts: [] } } = options
  const userData = usableFolder(options.userData)
  let content: HostPageContent = {
    look: { title: 'Brisel', background: '#0a0a0f' },
    firstView: null,
  }
  let embedsViews = true
  let api: { readonly target: () => number; readonly hook: RequestHook } | null = null

  const apiHost = `127.0.0.1:${apiPort}`
  const apiHosts = [apiHost, `localhost:${apiPort}`]
  // The ports are passed as a function because `ownPorts` is assigned only once both servers
  // listen; calling it before then would throw.
  const views = createViewRegistry(
    apiHosts.map((host) => `http://${host}/*`),
    () => ownPorts,
  )
  const [origin, relay] = await Promise.all([
    startOwnOrigin({ app: options.files, hostPage: hostPageFiles(() => content) }),
    startRelay({
      appOrigin: `http://${APP_HOST}`,
      // Until a hook is registered, requests go to `apiPort` with their headers unchanged.
      target: () => api?.target() ?? apiPort,
      hostFor: (asked) => (asked.split(':')[0] === SERVER_ALIAS ? apiHost : asked),
      whoAsked: views.whoAsked,
      identifyPage: views.identifyPage,
      hook: async (request) => (api ? api.hook(request) : { headers: request.headers }),
    }),
  ])
  const stopServers = async () => {
    origin.close()
    await relay.close()
  }
  const browserData = join(userData, 'browser')
  // Done before the browser starts and uses this folder. A failure here doesn't keep the app from
  // starting.
  await removePartitions(browserData, options.leftPartitions ?? []).catch(() => undefined)
  const ownPorts = [origin.port, relay.port, apiPort]
  const engine = await startEngine({
    userData: browserData,
    headless: options.headless,
    windowSize: options.windowSize,
    browser: options.browser,
    routes: [
      { from: `${APP_HOST}:80`, to: origin.port },
      { from: `${HOST_PAGE_HOST}:80`, to: origin.port },
      ...[...apiHosts, SERVER_ALIAS].map((from) => ({ from, to: relay.port })),
    ],
    closed: { ports: [...ownPorts, ...closed.ports], hosts: closed.hosts },
  }).catch(async (error: unknown) => {
    // Without this the two servers would go on listening after a failed start.
    await stopServers()
    throw error
  })
  watchUnseenRequests(engine, closed, (frameId) => views.viewOfFrame(frameId) !== null)
  // Null until the browser answers, and for good if it fails to. A product such as `Name/1.2.3` is
  // kept as `1.2.3`.
  let engineVersion: string | null = null
  engine.connection.root.send('Browser.getVersion').then(
    ({ product }) => (engineVersion = product.replace(/^.*\//, '')),
    () => undefined,
  )
  const downloads = await createDownloads(engine.connection, views, {
    staging: join(userData, 'downloads'),
    downloads: folderPath('downloads'),
  })
  const home = { engine, origin, views, fillPage: (next: HostPageContent) => (content = next) }

  return {
    os: createOsServices(),
    partition: createPartitions(views, downloads),
    get embedsViews() {
      return embedsViews
    },
    get engineVersion() {
      return engineVersion
    },
    async openWindow(wanted) {
      const window = await openAppWindow(home, wanted).catch(async (error) => {
        // Why the browser did not start explains more than what could not be done without it.
        await engine.answers
        throw error
      })
      // Known only once a window has opened; until then the getter says true.
      embedsViews = window.embedsViews
      return window
    },
    onApiRequest(target, hook) {
      const added = { target, hook }
      api = added
      return () => {
        // A later registration replaces an earlier one, so removing the earlier one afterwards
        // must leave the later in place.
        if (api === added) api = null
      }
    },
    onEngineGone: engine.onGone,
    async quit() {
      // The browser stops before the servers it is routed to, and before its folder is deleted.
      // Only a temporary folder made here is removed, never the one the caller named.
      await engine.stop()
      await stopServers()
      if (userData !== options.userData) rmSync(userData, { recursive: true, force: true })
    },
  }
}

/** Where nothing can be written the browser would not start. What it keeps then goes with the session. */
function usableFolder(wanted: string): string {
  try {
    mkdirSync(wanted, { recursive: true, mode: 0o700 })
    // `mkdirSync` with `recursive` also succeeds on a folder that exists but is read-only, hence
    // the separate check.
    accessSync(wanted, constants.W_OK)
    return wanted
  } catch {
    return mkdtempSync(join(tmpdir(), 'brisel-session-'))
  }
}
