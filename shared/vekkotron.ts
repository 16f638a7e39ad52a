import { IPC } from './ipc-channels'
import type { Ask, Listen, PushChannel, RequestChannel } from './ipc-channels'
import type { RendererAccountSession } from './ipc-records'

/** Members of the bridge, each with its channel. */
export interface Members {
  readonly asks: Readonly<Record<string, RequestChannel>>
  readonly hears: Readonly<Record<string, PushChannel>>
}

/**
 * What the page can ask the main process, and what it hears from it. The bridge's functions and
 * their types are both made from this: a new one is a line here.
 */
export const VEKKOTRON = {
  asks: {
    checkInstall: IPC.INSTALL_CHECK,
    startInstall: IPC.INSTALL_START,
    cancelInstall: IPC.INSTALL_CANCEL,
    serverInfo: 'server:get-info',
    serverStart: 'server:start',
    serverStop: 'server:stop',
    serverToggle: 'server:toggle',
    serverDiagnostics: 'server:get-diagnostics',

    oauthConnect: IPC.OAUTH_CONNECT,
    oauthCancel: IPC.OAUTH_CANCEL,
    takeOAuthRefreshErrors: IPC.OAUTH_TAKE_REFRESH_ERRORS,
    keychainRevoke: IPC.KEYCHAIN_REVOKE,
    setConnectionAccessMode: IPC.CONNECTIONS_SET_ACCESS_MODE,
    customMcpConnect: IPC.CONNECTIONS_CUSTOM_MCP_CONNECT,
    customMcpTools: IPC.CONNECTIONS_CUSTOM_MCP_TOOLS,
    customMcpSetTools: IPC.CONNECTIONS_CUSTOM_MCP_SET_TOOLS,
    customMcpReconnect: IPC.CONNECTIONS_CUSTOM_MCP_RECONNECT,
    customMcpDisconnect: IPC.CONNECTIONS_CUSTOM_MCP_DISCONNECT,
    customMcpAvailable: IPC.CONNECTIONS_CUSTOM_MCP_AVAILABLE,
    customMcpSummary: IPC.CONNECTIONS_CUSTOM_MCP_SUMMARY,
    notionSearchPages: IPC.NOTION_SEARCH_PAGES,
    notionFetchPage: IPC.NOTION_FETCH_PAGE,
    publishWithApproval: IPC.PUBLISH_WITH_APPROVAL,
    oauthPickDriveFiles: IPC.OAUTH_PICK_DRIVE_FILES,
    oauthCancelPicker: IPC.OAUTH_CANCEL_PICKER,

    verdileLogin: IPC.VERDILE_LOGIN,
    verdileSignup: IPC.VERDILE_SIGNUP,
    verdileRefresh: IPC.VERDILE_REFRESH,
    verdileFinalize: IPC.VERDILE_FINALIZE,
    verdileGetCachedToken: IPC.VERDILE_GET_CACHED_TOKEN,
    verdileSetUserKey: IPC.VERDILE_SET_USER_KEY,
    verdileListOrgs: IPC.VERDILE_LIST_ORGS,
    verdileSwitchOrg: IPC.VERDILE_SWITCH_ORG,
    verdileBrandImages: IPC.VERDILE_BRAND_IMAGES,
    verdileOrgIconUris: IPC.VERDILE_ORG_ICON_URIS,

    openPath: 'shell:open-path',
    showItemInFolder: IPC.SHOW_ITEM_IN_FOLDER,
    pickCodeFolder: IPC.CODE_PICK_FOLDER,
    detectClaudeCode: IPC.CODING_DETECT_CLI,
    keepCodingMessage: IPC.CODING_KEEP_MESSAGE,
    startCodingTerminal: IPC.CODING_TERMINAL_START,
    sendCodingTerminalInput: IPC.CODING_TERMINAL_INPUT,
    resizeCodingTerminal: IPC.CODING_TERMINAL_RESIZE,
    isCodingTerminalRunning: IPC.CODING_TERMINAL_IS_RUNNING,
    countCodingTerminalsAtWork: IPC.CODING_TERMINALS_AT_WORK,
    killCodingTerminal: IPC.CODING_TERMINAL_KILL,
    removeCodingTask: IPC.CODING_REMOVE_TASK,

    getAccessToken: IPC.AUTH_GET_ACCESS_TOKEN,
    logout: IPC.AUTH_LOGOUT,
    accountOwnershipPending: IPC.ACCOUNT_OWNERSHIP_PENDING,
    getUsageEventsPref: IPC.USAGE_EVENTS_GET,
    setUsageEventsPref: IPC.USAGE_EVENTS_SET,
    readSettings: IPC.SETTINGS_READ,
    saveSettings: IPC.SETTINGS_SAVE,
    checkConfigured: IPC.SETTINGS_CHECK_CONFIGURED,
    validateProvider: IPC.SETTINGS_VALIDATE,
    listServerModels: IPC.SETTINGS_MODELS,
    restartServer: IPC.SERVER_RESTART,

    checkForUpdate: IPC.UI_UPDATE_CHECK,
    applyUpdate: IPC.UI_UPDATE_APPLY,
    getShellUpdate: IPC.UI_SHELL_UPDATE_GET,
    getShellAutoUpdate: IPC.SHELL_UPDATE_GET,
    checkShellAutoUpdate: IPC.SHELL_UPDATE_CHECK,
    downloadShellAutoUpdate: IPC.SHELL_UPDATE_DOWNLOAD,
    installShellAutoUpdate: IPC.SHELL_UPDATE_INSTALL,
    drainUpdateJournal: IPC.UPDATE_JOURNAL_DRAIN,
    ackUpdateJournal: IPC.UPDATE_JOURNAL_ACK,
    setScheduleKeepAwake: IPC.SCHEDULE_KEEP_AWAKE,

    awaitBootReady: IPC.BOOT_AWAIT_READY,
    getUIVersion: IPC.APP_UI_VERSION,
    openExternal: IPC.OPEN_EXTERNAL,
    answerPageDialog: IPC.APP_ANSWER_DIALOG,
  },
  hears: {
    onBrowserRegistered: IPC.BROWSER_REGISTERED,
    onOAuthRefreshError: IPC.OAUTH_REFRESH_ERROR,
    onVerdileAuthChanged: IPC.VERDILE_AUTH_CHANGED,
    onVerdileCredentialChanged: IPC.VERDILE_CREDENTIAL_CHANGED,
    onCodingTerminalData: IPC.CODING_TERMINAL_DATA,
    onCodingTerminalExit: IPC.CODING_TERMINAL_EXIT,
    onWindowVisibility: IPC.APP_WINDOW_VISIBILITY,
    onDownloadEnded: IPC.APP_DOWNLOAD_ENDED,
    onPageDialog: IPC.APP_PAGE_DIALOG,

    onInstallLog: IPC.INSTALL_LOG,
    onInstallProgress: IPC.INSTALL_PROGRESS,
    onInstallDone: IPC.INSTALL_DONE,
    onInstallError: IPC.INSTALL_ERROR,
    onInstallCancelled: IPC.INSTALL_CANCELLED,

    onShellAutoUpdate: IPC.SHELL_UPDATE_STATUS,
    onUpdateStatus: IPC.UI_UPDATE_STATUS,
  },
} as const satisfies Members

/** The same for the pane of the in-app browser. */
export const VEKKOTRON_BROWSER = {
  asks: {
    ready: IPC.BROWSER_READY,
    show: IPC.BROWSER_SHOW,
    hide: IPC.BROWSER_HIDE,
    setBounds: IPC.BROWSER_SET_BOUNDS,
    open: IPC.BROWSER_OPEN,
    activateTab: IPC.BROWSER_ACTIVATE_TAB,
    takeOver: IPC.BROWSER_TAKE_OVER,
    handBack: IPC.BROWSER_HAND_BACK,
    focusPage: IPC.BROWSER_FOCUS_PAGE,
    answerLogin: IPC.BROWSER_ANSWER_LOGIN,
    answerDialog: IPC.BROWSER_ANSWER_DIALOG,
    answerDownload: IPC.BROWSER_ANSWER_DOWNLOAD,
    clearData: IPC.BROWSER_CLEAR_DATA,
  },
  hears: {
    onState: IPC.BROWSER_STATE,
  },
} as const satisfies Members

/** The functions that the page gets for such a table. */
export type Offered<Table extends Members> = {
  readonly [Name in keyof Table['asks']]: Ask<Table['asks'][Name]>
} & {
  readonly [Name in keyof Table['hears']]: Listen<Table['hears'][Name]>
}

/** The pane of the in-app browser. Missing where the shell cannot embed views. */
export interface VekkotronBrowser extends Offered<typeof VEKKOTRON_BROWSER> {
  readonly back: (sessionId: string) => Promise<void>
  readonly forward: (sessionId: string) => Promise<void>
  readonly reload: (sessionId: string) => Promise<void>
}

/** What there is behind the buttons of this build. */
export interface BuildOffers {
  /** A hosted service, to sign in to and to share through. */
  readonly account: boolean
  /** Accounts, databases and messengers that can be connected, beside MCP servers. */
  readonly connectors: boolean
  /** Newer versions that come by themselves. */
  readonly updates: boolean
}

/**
 * `window.vekkotron`: all that the page has of the desktop. It is built anew at every load, before
 * the page's first script. A page that can outlive its shell tests for a member before it calls it.
 */
export interface VekkotronBridge extends Offered<typeof VEKKOTRON> {
  readonly serverPort: number | null
  readonly codeControlPlaneOrigin: string | null
  readonly codeModeAvailable: boolean
  readonly consoleOrigin: string
  readonly identityOrigin: string
  readonly accountSession: RendererAccountSession
  readonly offers: BuildOffers
  readonly supportsDocumentPreview: boolean
  readonly supportsInAppBrowser: boolean
  readonly browser?: VekkotronBrowser

  /** A member of its own, so that a page can tell whether this shell keeps the person's choice. */
  readonly verdileFinalizeChosen: (organizationId: string) => ReturnType<Ask<'verdile:finalize'>>
  readonly decideAccountOwnership: (
    accountId: string,
    keepExisting: boolean,
  ) => ReturnType<Ask<'account:ownership-decide'>>
  readonly getPlatform: () => string
  /** The path of a picked or dropped file; empty where it has none. */
  readonly getPathForFile: (file: unknown) => string
}
