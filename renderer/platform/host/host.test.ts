import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type * as Host from './index'

/** Loads the facade as a page does, with what stands on its window at that moment. */
async function loadHost(bridge?: object): Promise<typeof Host> {
  vi.resetModules()
  vi.stubGlobal('vekkotron', bridge)
  return import('./index')
}

const requests: [path: string, body: unknown][] = []

/** Answers every request of the page with one JSON body. */
function serve(body: unknown, status = 200): void {
  vi.stubGlobal('fetch', async (url: string, request?: RequestInit) => {
    const sent = typeof request?.body === 'string' ? JSON.parse(request.body) : undefined
    requests.push([url.replace(window.location.origin, ''), sent])
    return new Response(JSON.stringify(body), { status })
  })
}

beforeEach(() => {
  requests.length = 0
  serve({})
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const refusal = { ok: false, reason: 'unsupported' }
const refused = { ok: false, reason: expect.any(String) }
const noMcp = {
  ok: false,
  code: 'unavailable',
  reason: 'Custom MCP servers need the desktop app.',
}
const noOrganizations = { orgs: [], activeOrgId: null }
const noShellUpdater = expect.objectContaining({ phase: 'disabled', disabledReason: 'unavailable' })
const { port, origin } = window.location
const hosted = { running: true, starting: false, port: Number(port) || null }
const ignored = () => undefined

/** What each operation comes to in a plain browser page. */
const inPlainPage: readonly (readonly [name: string, args: readonly unknown[], answer: unknown])[] =
  [
    ['onInAppBrowserRegistered', [ignored], expect.any(Function)],
    ['getPlatform', [], 'web'],
    ['isMac', [], false],
    ['getApiOrigin', [], origin],
    ['isLocalApiOrigin', [], true],
    ['getOAuthRedirectUri', ['notion'], `${origin}/api/v1/oauth/callback/notion`],
    ['accountOwnershipPending', [], null],
    ['decideAccountOwnership', ['a', true], refusal],
    ['accountSessionSync', [], null],
    ['verdileLogin', [], refused],
    ['verdileSignup', [], refused],
    ['verdileRefresh', [], refused],
    ['verdileFinalize', ['org', true], refused],
    ['canPickOrganization', [], false],
    ['verdileSetUserKey', ['key'], { ok: false, supported: false }],
    ['verdileListOrgs', [], { ...noOrganizations, reachable: false }],
    ['verdileSwitchOrg', ['org'], expect.objectContaining({ ok: false, ...noOrganizations })],
    ['verdileGetCachedToken', [], null],
    ['onVerdileAuthChanged', [ignored], expect.any(Function)],
    ['getAccessToken', [], null],
    ['signInFailure', [], null],
    ['logout', [], undefined],
    ['serverInfo', [], { ...hosted, origin }],
    ['serverStart', [], { running: false, error: 'unsupported' }],
    ['serverStop', [], { running: false, error: 'unsupported' }],
    [
      'serverDiagnostics',
      [],
      expect.objectContaining({ ...hosted, lastError: null, recentLog: '' }),
    ],
    ['restartServer', [], undefined],
    ['checkInstall', [], { vekkoInstalled: false, serverDepsReady: false }],
    ['checkConfigured', [], expect.objectContaining({ configured: false, provider: '' })],
    ['awaitBootReady', [], undefined],
    ['readSettings', [], {}],
    ['saveSettings', ['A=1'], true],
    ['validateProvider', ['openai', 'key'], { ok: false, error: '' }],
    ['listServerModels', ['http://127.0.0.1:11434/v1', ''], []],
    ['getUsageEventsPref', [], null],
    ['setUsageEventsPref', [true], false],
    ['startInstall', [], undefined],
    ['cancelInstall', [], undefined],
    ['onInstallProgress', [ignored], expect.any(Function)],
    ['onInstallLog', [ignored], expect.any(Function)],
    ['onInstallDone', [ignored], expect.any(Function)],
    ['onInstallError', [ignored], expect.any(Function)],
    ['onInstallCancelled', [ignored], expect.any(Function)],
    ['openExternal', ['file:///etc/passwd'], undefined],
    ['openPendingTab', [], null],
    ['openPath', ['/tmp'], refusal],
    ['showItemInFolder', ['/tmp'], refusal],
    ['pickCodeFolder', [], refused],
    ['getPathForFile', [new File([], 'a')], null],
    ['onWindowVisibility', [ignored], expect.any(Function)],
    ['onDownloadEnded', [ignored], expect.any(Function)],
    ['onPageDialog', [ignored], expect.any(Function)],
    ['answerPageDialog', [{ accept: true }], undefined],
    ['setScheduleKeepAwake', [true], undefined],
    ['getUIVersion', [], 'web'],
    ['getVersionInfo', [], { app: '', ui: null, source: 'web', buildKind: null }],
    ['detectClaudeCode', [], { installed: false, path: null }],
    ['keepCodingMessage', ['t', 'Bake'], undefined],
    ['startCodingTerminal', ['t', {}, 80, 24], refusal],
    ['sendCodingTerminalInput', ['t', 'ls'], undefined],
    ['resizeCodingTerminal', ['t', 80, 24], undefined],
    ['isCodingTerminalRunning', ['t'], false],
    ['countCodingTerminalsAtWork', [], 0],
    ['killCodingTerminal', ['t'], undefined],
    ['removeCodingTask', ['t', '/p'], undefined],
    ['onCodingTerminalData', [ignored], expect.any(Function)],
    ['onCodingTerminalExit', [ignored], expect.any(Function)],
    ['oauthConnect', [{}], refused],
    ['oauthCancel', [], undefined],
    ['onOAuthRefreshError', [ignored], expect.any(Function)],
    ['takeOAuthRefreshErrors', [], []],
    ['keychainRevoke', ['drive', 'a', 'a@b.c'], refused],
    ['setConnectionAccessMode', ['drive', 'a', 'read'], null],
    ['customMcpAvailable', [], false],
    ['customMcpConnect', [{}], noMcp],
    ['customMcpSummary', ['id'], noMcp],
    ['customMcpTools', ['id'], noMcp],
    ['customMcpSetTools', ['id', []], noMcp],
    ['customMcpReconnect', ['id'], noMcp],
    ['customMcpDisconnect', ['id'], noMcp],
    ['notionSearchPages', ['n', 'q'], null],
    ['notionFetchPage', ['n', 'p'], null],
    ['publishWithApproval', [{}], null],
    ['pickDriveFiles', ['drive', 'a', 'a@b.c'], refused],
    ['cancelDrivePicker', [], undefined],
    ['onUpdateStatus', [ignored], expect.any(Function)],
    ['applyUpdate', [], false],
    ['drainUpdateJournal', [], []],
    ['ackUpdateJournal', [['id']], undefined],
    ['checkForUpdates', [], expect.objectContaining({ ok: true, updateAvailable: false })],
    ['getShellUpdate', [], null],
    ['getShellSupport', [], null],
    ['getShellAutoUpdate', [], noShellUpdater],
    ['onShellAutoUpdate', [ignored], expect.any(Function)],
    ['checkShellAutoUpdate', [], noShellUpdater],
    ['downloadShellAutoUpdate', [], noShellUpdater],
    ['installShellAutoUpdate', [], false],
  ]

/** How an operation asks the bridge, where it does not pass its own arguments to its own name. */
const asksOtherwise: Readonly<Record<string, readonly [member: string, ...args: unknown[]]>> = {
  onInAppBrowserRegistered: ['onBrowserRegistered', ignored],
  verdileFinalize: ['verdileFinalizeChosen', 'org'],
  getVersionInfo: ['getUIVersion'],
  keychainRevoke: ['keychainRevoke', { engine: 'drive', name: 'a', accountEmail: 'a@b.c' }],
  setConnectionAccessMode: [
    'setConnectionAccessMode',
    { engine: 'drive', name: 'a', accessMode: 'read' },
  ],
  customMcpSummary: ['customMcpSummary', { id: 'id' }],
  customMcpTools: ['customMcpTools', { id: 'id' }],
  customMcpSetTools: ['customMcpSetTools', { id: 'id', tools: [] }],
  customMcpReconnect: ['customMcpReconnect', { id: 'id' }],
  customMcpDisconnect: ['customMcpDisconnect', { id: 'id' }],
  notionSearchPages: ['notionSearchPages', { name: 'n', query: 'q' }],
  notionFetchPage: ['notionFetchPage', { name: 'n', page: 'p' }],
  pickDriveFiles: ['oauthPickDriveFiles', { engine: 'drive', name: 'a', accountEmail: 'a@b.c' }],
  cancelDrivePicker: ['oauthCancelPicker'],
  onUpdateStatus: ['onUpdateStatus', expect.any(Function)],
  applyUpdate: ['applyUpdate', {}],
  checkForUpdates: ['checkForUpdate'],
  onShellAutoUpdate: ['onShellAutoUpdate', expect.any(Function)],
  installShellAutoUpdate: ['installShellAutoUpdate', {}],
}
const asksNobody = [
  'isMac getApiOrigin isLocalApiOrigin getOAuthRedirectUri accountSessionSync openPendingTab',
  'canPickOrganization getShellSupport signInFailure',
]
  .join(' ')
  .split(' ')

type Operation = (...args: readonly unknown[]) => unknown
const operationsOf = (host: object) =>
  new Map(
    Object.entries(host).filter((entry): entry is [string, Operation] => {
      return typeof entry[1] === 'function'
    }),
  )

describe('every operation of the facade', () => {
  test('is in the table', async () => {
    const { host } = await loadHost()
    expect([...operationsOf(host).keys()].toSorted()).toEqual(
      inPlainPage.map(([name]) => name).toSorted(),
    )
  })

  test.each(inPlainPage)('%s answers in a plain browser page', async (name, args, answer) => {
    vi.spyOn(window, 'open').mockReturnValue(null)
    vi.spyOn(console, 'warn').mockReturnValue()
    const { host } = await loadHost()
    expect(await operationsOf(host).get(name)?.(...args)).toEqual(answer)
    expect(window.open).toHaveBeenCalledTimes(name === 'openPendingTab' ? 1 : 0)
  })

  test.each(inPlainPage.filter(([name]) => !asksNobody.includes(name)))(
    '%s goes through the bridge of the desktop',
    async (name, args) => {
      const calls: unknown[] = []
      const plain = { supportsInAppBrowser: true, browser: {}, codeModeAvailable: true }
      const bridge = new Proxy<Record<string, unknown>>(plain, {
        get: (target, member: string) =>
          target[member] ??
          ((...given: unknown[]) => {
            calls.push([member, ...given])
            return member.startsWith('on') ? ignored : Promise.resolve({ ok: true })
          }),
      })
      const { host } = await loadHost(bridge)
      await operationsOf(host).get(name)?.(...args)
      expect(calls).toContainEqual(asksOtherwise[name] ?? [name, ...args])
      expect(requests).toEqual([])
    },
  )
})

test('an older shell lacks members, and nothing throws', async () => {
  const { host } = await loadHost({ supportsInAppBrowser: true })
  expect([host.isDesktop, host.supportsInAppBrowser, host.supportsDocumentPreview]).toEqual([
    true,
    false,
    false,
  ])
  expect(
    await host.publishWithApproval({ kind: 'update', path: 'a', approvedDatasources: [] }),
  ).toEqual(refusal)
  expect(await host.verdileSwitchOrg('org')).toMatchObject({
    error: 'Changing organization needs a newer desktop app.',
  })
  expect(await host.inAppBrowser.show('s', { x: 0, y: 0, width: 1, height: 1 })).toEqual({
    exists: false,
    drawn: false,
  })
})

test('a hosted deployment may keep its settings file to itself', async () => {
  const { host } = await loadHost()
  serve({}, 501)
  expect([await host.readSettings(), await host.saveSettings('A=1')]).toEqual([{}, false])
  serve({ detail: 'Disk full' }, 500)
  await expect(host.readSettings()).rejects.toMatchObject({ message: 'Disk full', status: 500 })
  expect(requests[1]).toEqual(['/api/v1/settings/raw', { content: 'A=1' }])
})

test('a hosted page tells a finished installation, unless it left meanwhile', async () => {
  vi.useFakeTimers()
  const { host } = await loadHost()
  const told: unknown[] = []
  host.onInstallProgress((steps) => told.push(steps[0]?.status))()
  host.onInstallDone(() => told.push('left'))()
  host.onInstallDone(() => told.push('end'))
  await vi.advanceTimersByTimeAsync(600)
  expect(told).toEqual(['done', 'end'])
})

test('a pending tab is steered only to what may be opened', async () => {
  const replace = vi.fn()
  vi.spyOn(window, 'open').mockReturnValue({ closed: false, location: { replace } } as never)
  const { host } = await loadHost()
  const tab = host.openPendingTab()
  expect(tab?.navigate('javascript:alert(1)')).toBe(false)
  expect(tab?.navigate('https://example.com')).toBe(true)
  expect(replace.mock.calls).toEqual([['https://example.com/']])
})

describe('addresses', () => {
  test.each([
    ['http://app.localhost/index.html', 4321, 'http://127.0.0.1:4321', true],
    ['file:///app/index.html', null, 'http://127.0.0.1:26866', true],
    ['http://[::1]:8000/', 4321, 'http://[::1]:8000', true],
    ['https://work.example/', null, 'https://work.example', false],
  ])('a page at %s with the port %j asks %s', async (page, serverPort, api, local) => {
    const { protocol, origin: pageOrigin } = new URL(page)
    const { host } = await loadHost({ serverPort })
    vi.stubGlobal('location', { protocol, origin: pageOrigin })
    expect([host.getApiOrigin(), host.isLocalApiOrigin()]).toEqual([api, local])
  })

  test.each([
    ['https://control.example:8443', 'https://control.example:8443'],
    ['https://control.example/x', 'http://127.0.0.1:5'],
    ['https://me:secret@control.example', 'http://127.0.0.1:5'],
    ['ftp://control.example', 'http://127.0.0.1:5'],
    [null, 'http://127.0.0.1:5'],
  ])('a control plane at %j is reached at %s', async (codeControlPlaneOrigin, expected) => {
    const { getCodeControlPlaneOrigin } = await loadHost({ codeControlPlaneOrigin, serverPort: 5 })
    expect(getCodeControlPlaneOrigin()).toBe(expected)
  })
})
