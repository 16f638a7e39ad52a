import { IPC } from '../../shared/ipc-channels'
import type { Ask, Listen, PushChannel, RequestChannel } from '../../shared/ipc-channels'
import type { RendererAccountSession } from '../../shared/ipc-records'
import type { VekkotronBridge, VekkotronBrowser } from '../../shared/vekkotron'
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
}

/**
 * Puts `vekkotron` on the page. Only this function's text reaches the page, so it uses nothing of
 * this module: the channel names come in as an argument.
 */
function exposeVekkotron(bridge: PageBridge, channels: typeof IPC): void {
  const values = bridge.values as unknown as VekkotronValues
  const ask = <Channel extends RequestChannel>(channel: Channel) =>
    ((...args: readonly unknown[]) => bridge.request(channel, ...args)) as Ask<Channel>
  const listen = <Channel extends PushChannel>(channel: Channel): Listen<Channel> =>
    ((listener: (...payload: readonly unknown[]) => void) =>
      bridge.subscribe(channel, (...payload) => listener(...payload))) as Listen<Channel>

  const navigate = ask(channels.BROWSER_NAVIGATE)
  const browser: VekkotronBrowser = {
    ready: ask(channels.BROWSER_READY),
    show: ask(channels.BROWSER_SHOW),
    hide: ask(channels.BROWSER_HIDE),
    setBounds: ask(channels.BROWSER_SET_BOUNDS),
    open: ask(channels.BROWSER_OPEN),
    back: (sessionId) => navigate(sessionId, 'back'),
    forward: (sessionId) => navigate(sessionId, 'forward'),
    reload: (sessionId) => navigate(sessionId, 'reload'),
    activateTab: ask(channels.BROWSER_ACTIVATE_TAB),
    takeOver: ask(channels.BROWSER_TAKE_OVER),
    handBack: ask(channels.BROWSER_HAND_BACK),
    answerLogin: ask(channels.BROWSER_ANSWER_LOGIN),
    answerDialog: ask(channels.BROWSER_ANSWER_DIALOG),
    answerDownload: ask(channels.BROWSER_ANSWER_DOWNLOAD),
    clearData: ask(channels.BROWSER_CLEAR_DATA),
    onState: listen(channels.BROWSER_STATE),
  }
  const finalize = ask(channels.VERDILE_FINALIZE)
  const decideOwnership = ask(channels.ACCOUNT_OWNERSHIP_DECIDE)

  const vekkotron: VekkotronBridge = {
    serverPort: values.serverPort,
    codeControlPlaneOrigin: values.codeControlPlaneOrigin,
    codeModeAvailable: values.codeModeAvailable,
    consoleOrigin: values.consoleOrigin,
    identityOrigin: values.identityOrigin,
    supportsDocumentPreview: true,
    supportsInAppBrowser: values.supportsInAppBrowser,
    ...(values.supportsInAppBrowser ? { browser: Object.freeze(browser) } : {}),
    onBrowserRegistered: listen(channels.BROWSER_REGISTERED),

    checkInstall: ask(channels.INSTALL_CHECK),
    startInstall: ask(channels.INSTALL_START),
    cancelInstall: ask(channels.INSTALL_CANCEL),
    serverInfo: ask('server:get-info'),
    serverStart: ask('server:start'),
    serverStop: ask('server:stop'),
    serverToggle: ask('server:toggle'),
    serverDiagnostics: ask('server:get-diagnostics'),

    oauthConnect: ask(channels.OAUTH_CONNECT),
    oauthCancel: ask(channels.OAUTH_CANCEL),
    keychainRevoke: ask(channels.KEYCHAIN_REVOKE),
    setConnectionAccessMode: ask(channels.CONNECTIONS_SET_ACCESS_MODE),
    customMcpConnect: ask(channels.CONNECTIONS_CUSTOM_MCP_CONNECT),
    customMcpTools: ask(channels.CONNECTIONS_CUSTOM_MCP_TOOLS),
    customMcpSetTools: ask(channels.CONNECTIONS_CUSTOM_MCP_SET_TOOLS),
    customMcpReconnect: ask(channels.CONNECTIONS_CUSTOM_MCP_RECONNECT),
    customMcpDisconnect: ask(channels.CONNECTIONS_CUSTOM_MCP_DISCONNECT),
    customMcpAvailable: ask(channels.CONNECTIONS_CUSTOM_MCP_AVAILABLE),
    customMcpSummary: ask(channels.CONNECTIONS_CUSTOM_MCP_SUMMARY),
    notionSearchPages: ask(channels.NOTION_SEARCH_PAGES),
    notionFetchPage: ask(channels.NOTION_FETCH_PAGE),
    publishWithApproval: ask(channels.PUBLISH_WITH_APPROVAL),
    onOAuthRefreshError: listen(channels.OAUTH_REFRESH_ERROR),
    oauthPickDriveFiles: ask(channels.OAUTH_PICK_DRIVE_FILES),
    oauthCancelPicker: ask(channels.OAUTH_CANCEL_PICKER),

    verdileLogin: ask(channels.VERDILE_LOGIN),
    verdileSignup: ask(channels.VERDILE_SIGNUP),
    verdileRefresh: ask(channels.VERDILE_REFRESH),
    verdileFinalize: finalize,
    verdileFinalizeChosen: (organizationId) => finalize(organizationId, true),
    verdileGetCachedToken: ask(channels.VERDILE_GET_CACHED_TOKEN),
    verdileSetUserKey: ask(channels.VERDILE_SET_USER_KEY),
    verdileListOrgs: ask(channels.VERDILE_LIST_ORGS),
    verdileSwitchOrg: ask(channels.VERDILE_SWITCH_ORG),
    verdileBrandImages: ask(channels.VERDILE_BRAND_IMAGES),
    verdileOrgIconUris: ask(channels.VERDILE_ORG_ICON_URIS),
    onVerdileAuthChanged: listen(channels.VERDILE_AUTH_CHANGED),
    onVerdileCredentialChanged: listen(channels.VERDILE_CREDENTIAL_CHANGED),

    openPath: ask('shell:open-path'),
    showItemInFolder: ask(channels.SHOW_ITEM_IN_FOLDER),
    pickCodeFolder: ask(channels.CODE_PICK_FOLDER),
    detectClaudeCode: ask(channels.CODING_DETECT_CLI),
    startCodingTerminal: ask(channels.CODING_TERMINAL_START),
    sendCodingTerminalInput: ask(channels.CODING_TERMINAL_INPUT),
    resizeCodingTerminal: ask(channels.CODING_TERMINAL_RESIZE),
    isCodingTerminalRunning: ask(channels.CODING_TERMINAL_IS_RUNNING),
    killCodingTerminal: ask(channels.CODING_TERMINAL_KILL),
    removeCodingTask: ask(channels.CODING_REMOVE_TASK),
    onCodingTerminalData: listen(channels.CODING_TERMINAL_DATA),
    onCodingTerminalExit: listen(channels.CODING_TERMINAL_EXIT),
    onWindowVisibility: listen(channels.APP_WINDOW_VISIBILITY),
    onDownloadEnded: listen(channels.APP_DOWNLOAD_ENDED),

    onInstallLog: listen(channels.INSTALL_LOG),
    onInstallProgress: listen(channels.INSTALL_PROGRESS),
    onInstallDone: listen(channels.INSTALL_DONE),
    onInstallError: listen(channels.INSTALL_ERROR),
    onInstallCancelled: listen(channels.INSTALL_CANCELLED),

    getAccessToken: ask(channels.AUTH_GET_ACCESS_TOKEN),
    logout: ask(channels.AUTH_LOGOUT),
    accountOwnershipPending: ask(channels.ACCOUNT_OWNERSHIP_PENDING),
    accountSession: values.accountSession,
    decideAccountOwnership: (accountId, keepExisting) =>
      decideOwnership({ accountId, keepExisting }),

    getUsageEventsPref: ask(channels.USAGE_EVENTS_GET),
    setUsageEventsPref: ask(channels.USAGE_EVENTS_SET),
    readSettings: ask(channels.SETTINGS_READ),
    saveSettings: ask(channels.SETTINGS_SAVE),
    checkConfigured: ask(channels.SETTINGS_CHECK_CONFIGURED),
    validateProvider: ask(channels.SETTINGS_VALIDATE),
    restartServer: ask(channels.SERVER_RESTART),

    checkForUpdate: ask(channels.UI_UPDATE_CHECK),
    applyUpdate: ask(channels.UI_UPDATE_APPLY),
    getShellUpdate: ask(channels.UI_SHELL_UPDATE_GET),
    getShellAutoUpdate: ask(channels.SHELL_UPDATE_GET),
    checkShellAutoUpdate: ask(channels.SHELL_UPDATE_CHECK),
    downloadShellAutoUpdate: ask(channels.SHELL_UPDATE_DOWNLOAD),
    installShellAutoUpdate: ask(channels.SHELL_UPDATE_INSTALL),
    onShellAutoUpdate: listen(channels.SHELL_UPDATE_STATUS),
    onUpdateStatus: listen(channels.UI_UPDATE_STATUS),
    drainUpdateJournal: ask(channels.UPDATE_JOURNAL_DRAIN),
    ackUpdateJournal: ask(channels.UPDATE_JOURNAL_ACK),
    setScheduleKeepAwake: ask(channels.SCHEDULE_KEEP_AWAKE),

    awaitBootReady: ask(channels.BOOT_AWAIT_READY),
    getPlatform: () => bridge.platform,
    getUIVersion: ask(channels.APP_UI_VERSION),
    openExternal: ask(channels.OPEN_EXTERNAL),
    getPathForFile: (file) => bridge.pathForFile(file),
  }
  Object.defineProperty(globalThis, 'vekkotron', {
    value: Object.freeze(vekkotron),
    enumerable: true,
  })
}

/** The body of the window's start-up script: what the shell runs before any script of the page. */
export const VEKKOTRON_SOURCE = `(${exposeVekkotron.toString()})(bridge, ${JSON.stringify(IPC)})`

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
