/*
 * Names the messages between the main process and the page, and types what they carry. `IPC` holds
 * the names as literals, `Requests` maps a name to a function type with arguments and answer, and
 * `Pushes` maps a name to the tuple of values sent. `Ask` and `Listen` look a channel up in these
 * tables and derive the signature that the page uses, so a change to a row reaches both sides at
 * compile time. Only `IPC` exists at run time; the rest is erased and doesn't check a value as it
 * arrives.
 */
import type {
  AccessMode,
  AccessModeResult,
  AccountOwnership,
  AccountOwnershipDecision,
  BrandImages,
  BrowserDialog,
  BrowserDialogAnswer,
  BrowserState,
  BuiltInOAuthOptions,
  BuiltInOAuthResult,
  CodingTerminalOptions,
  CodingToolStatus,
  ConfiguredCheck,
  ConnectionAccount,
  ConnectionRef,
  CustomMcpAnswer,
  CustomMcpConnectOptions,
  CustomMcpTool,
  DrivePickOptions,
  DrivePickResult,
  FolderPick,
  InstallStatus,
  InstallStep,
  LoginAnswer,
  OAuthConnectOptions,
  OAuthConnectResult,
  OAuthRefreshError,
  OpenOutcome,
  Outcome,
  PostResult,
  ProviderValidation,
  PublishOptions,
  QuorlOrg,
  QuorlOrgList,
  QuorlOrgSwitch,
  Refusal,
  ServerDiagnostics,
  ServerInfo,
  ServerStartResult,
  ServerToggleResult,
  ServerUpdateNotice,
  ShellInstallerCheck,
  ShellUpdateSnapshot,
  SignInResult,
  StageBounds,
  UiUpdateStatus,
  UpdateApplyOptions,
  UpdateCheckResult,
  UpdateConfirmation,
  UpdateJournalEntry,
  VersionAnswer,
} from './ipc-records'

/**
 * The protocol between the main process and the page. A name is written here once; what travels
 * on it stands in the tables below, from which handlers, bridge and page take their types.
 */
export const IPC = {
  INSTALL_CHECK: 'install:check',
  INSTALL_START: 'install:start',
  INSTALL_LOG: 'install:log',
  INSTALL_PROGRESS: 'install:progress',
  INSTALL_DONE: 'install:done',
  INSTALL_ERROR: 'install:error',
  INSTALL_CANCEL: 'install:cancel',
  INSTALL_CANCELLED: 'install:cancelled',

  SETTINGS_READ: 'settings:read',
  SETTINGS_SAVE: 'settings:save',
  SETTINGS_CHECK_CONFIGURED: 'settings:check-configured',
  SETTINGS_VALIDATE: 'settings:validate',
  SETTINGS_MODELS: 'settings:models',
  /** Reserved: consent travels inside the settings write. */
  TERMS_ACCEPT: 'terms:accept',
  BOOT_AWAIT_READY: 'boot:await-ready',
  USAGE_EVENTS_GET: 'usage-events:get',
  USAGE_EVENTS_SET: 'usage-events:set',

  UI_UPDATE_CHECK: 'ui:update-check',
  UI_UPDATE_APPLY: 'ui:update-apply',
  UI_UPDATE_STATUS: 'ui:update-status',
  UI_SHELL_UPDATE_GET: 'ui:shell-update-get',
  SHELL_UPDATE_GET: 'shell:update-get',
  SHELL_UPDATE_CHECK: 'shell:update-check',
  SHELL_UPDATE_DOWNLOAD: 'shell:update-download',
  SHELL_UPDATE_INSTALL: 'shell:update-install',
  SHELL_UPDATE_STATUS: 'shell:update-status',
  SERVER_RESTART: 'server:restart',
  SERVER_UPDATE_STATUS: 'server:update-status',
  UPDATE_JOURNAL_DRAIN: 'update:journal-drain',
  UPDATE_JOURNAL_ACK: 'update:journal-ack',
  SCHEDULE_KEEP_AWAKE: 'schedules:keep-awake',

  AUTH_GET_ACCESS_TOKEN: 'auth:get-access-token',
  AUTH_LOGOUT: 'auth:logout',
  ACCOUNT_OWNERSHIP_PENDING: 'account:ownership-pending',
  ACCOUNT_OWNERSHIP_DECIDE: 'account:ownership-decide',
  /** Reserved: the bridge's start values carry the answer, so that a page never waits for it. */
  ACCOUNT_SIGNED_IN_SYNC: 'account:signed-in-sync',
  VERDILE_LOGIN: 'verdile:login',
  VERDILE_SIGNUP: 'verdile:signup',
  VERDILE_REFRESH: 'verdile:refresh',
  VERDILE_FINALIZE: 'verdile:finalize',
  VERDILE_GET_CACHED_TOKEN: 'verdile:get-cached-token',
  VERDILE_SET_USER_KEY: 'verdile:set-user-key',
  VERDILE_LIST_ORGS: 'verdile:list-orgs',
  VERDILE_SWITCH_ORG: 'verdile:switch-org',
  VERDILE_BRAND_IMAGES: 'verdile:brand-images',
  VERDILE_ORG_ICON_URIS: 'verdile:org-icon-uris',
  VERDILE_AUTH_CHANGED: 'verdile:auth-changed',
  VERDILE_CREDENTIAL_CHANGED: 'verdile:credential-changed',

  OAUTH_CONNECT: 'oauth:connect',
  OAUTH_CANCEL: 'oauth:cancel',
  KEYCHAIN_REVOKE: 'keychain:revoke',
  CONNECTIONS_SET_ACCESS_MODE: 'connections:set-access-mode',
  CONNECTIONS_CUSTOM_MCP_CONNECT: 'connections:custom-mcp-connect',
  CONNECTIONS_CUSTOM_MCP_TOOLS: 'connections:custom-mcp-tools',
  CONNECTIONS_CUSTOM_MCP_SET_TOOLS: 'connections:custom-mcp-set-tools',
  CONNECTIONS_CUSTOM_MCP_RECONNECT: 'connections:custom-mcp-reconnect',
  CONNECTIONS_CUSTOM_MCP_DISCONNECT: 'connections:custom-mcp-disconnect',
  CONNECTIONS_CUSTOM_MCP_AVAILABLE: 'connections:custom-mcp-available',
  CONNECTIONS_CUSTOM_MCP_SUMMARY: 'connections:custom-mcp-summary',
  NOTION_SEARCH_PAGES: 'notion:search-pages',
  NOTION_FETCH_PAGE: 'notion:fetch-page',
  PUBLISH_WITH_APPROVAL: 'publish:with-approval',
  OAUTH_REFRESH_ERROR: 'oauth:refresh-error',
  OAUTH_TAKE_REFRESH_ERRORS: 'oauth:take-refresh-errors',
  OAUTH_PICK_DRIVE_FILES: 'oauth:pick-drive-files',
  OAUTH_CANCEL_PICKER: 'oauth:cancel-picker',

  /** Reserved. */
  APP_READY: 'app:ready',
  /** Reserved: the bridge answers the platform by itself. */
  APP_GET_PLATFORM: 'app:get-platform',
  APP_UI_VERSION: 'app:ui-version',
  OPEN_EXTERNAL: 'app:open-external',
  SHOW_ITEM_IN_FOLDER: 'shell:show-item-in-folder',
  APP_WINDOW_VISIBILITY: 'app:window-visibility',
  APP_DOWNLOAD_ENDED: 'app:download-ended',
  APP_PAGE_DIALOG: 'app:page-dialog',
  APP_ANSWER_DIALOG: 'app:answer-dialog',
  CODE_PICK_FOLDER: 'code:pick-folder',
  CODING_DETECT_CLI: 'coding:detect-cli',
  CODING_KEEP_MESSAGE: 'coding:keep-message',
  CODING_TERMINAL_START: 'coding:terminal-start',
  CODING_TERMINAL_DATA: 'coding:terminal-data',
  CODING_TERMINAL_INPUT: 'coding:terminal-input',
  CODING_TERMINAL_RESIZE: 'coding:terminal-resize',
  CODING_TERMINAL_EXIT: 'coding:terminal-exit',
  CODING_TERMINAL_IS_RUNNING: 'coding:terminal-is-running',
  CODING_TERMINALS_AT_WORK: 'coding:terminals-at-work',
  CODING_TERMINAL_KILL: 'coding:terminal-kill',
  CODING_REMOVE_TASK: 'coding:remove-task',

  BROWSER_READY: 'browser:ready',
  BROWSER_SHOW: 'browser:show',
  BROWSER_HIDE: 'browser:hide',
  BROWSER_SET_BOUNDS: 'browser:set-bounds',
  BROWSER_NAVIGATE: 'browser:navigate',
  BROWSER_OPEN: 'browser:open',
  BROWSER_ACTIVATE_TAB: 'browser:activate-tab',
  BROWSER_TAKE_OVER: 'browser:take-over',
  BROWSER_HAND_BACK: 'browser:hand-back',
  BROWSER_FOCUS_PAGE: 'browser:focus-page',
  BROWSER_ANSWER_LOGIN: 'browser:answer-login',
  BROWSER_ANSWER_DIALOG: 'browser:answer-dialog',
  BROWSER_ANSWER_DOWNLOAD: 'browser:answer-download',
  BROWSER_CLEAR_DATA: 'browser:clear-data',
  BROWSER_STATE: 'browser:state',
  BROWSER_REGISTERED: 'browser:registered',
} as const

/** Every request of the page: its arguments, and the answer that the main process gives. */
export interface Requests {
  'install:check': () => InstallStatus
  'install:start': () => boolean
  'install:cancel': () => boolean

  'settings:read': () => Readonly<Record<string, string>>
  'settings:save': (lines: string) => true
  'settings:check-configured': () => ConfiguredCheck
  'settings:validate': (
    provider: string,
    apiKey: string,
    baseUrl?: string,
    model?: string,
  ) => ProviderValidation
  /** What a model server has for a chat. Empty where it doesn't tell. */
  'settings:models': (baseUrl: string, apiKey: string) => readonly string[]
  'boot:await-ready': () => { readonly ready: true }
  'usage-events:get': () => { readonly enabled: boolean }
  'usage-events:set': (enabled: boolean) => { readonly ok: boolean }

  'ui:update-check': () => UpdateCheckResult
  'ui:update-apply': (options?: UpdateApplyOptions) => UpdateConfirmation | boolean
  'ui:shell-update-get': () => ShellInstallerCheck
  'shell:update-get': () => ShellUpdateSnapshot
  'shell:update-check': () => ShellUpdateSnapshot
  'shell:update-download': () => ShellUpdateSnapshot
  'shell:update-install': (options?: UpdateApplyOptions) => UpdateConfirmation | boolean
  'server:restart': () => ServerStartResult
  'update:journal-drain': () => readonly UpdateJournalEntry[]
  'update:journal-ack': (ids: readonly string[]) => void
  'schedules:keep-awake': (wanted: boolean) => void

  'auth:get-access-token': () => string | null
  'auth:logout': () => void
  'account:ownership-pending': () => AccountOwnership
  'account:ownership-decide': (decision: {
    /**
     * Asking what is pending and deciding it are separate calls, so the decision names the account
     * it is for. The request has no other field by which a handler could tell one account from
     * another.
     */
    readonly accountId: string
    /**
     * Both choices travel on this one channel, and `false` is as much a decision as `true`. The
     * field is required and has no third value, so a page without an answer yet has nothing to
     * send.
     */
    readonly keepExisting: boolean
  }) => AccountOwnershipDecision
  'verdile:login': () => SignInResult
  'verdile:signup': () => SignInResult
  'verdile:refresh': () => { readonly ok: true; readonly access_token: string } | Refusal
  'verdile:finalize': (
    organizationId?: string | null,
    chosenByUser?: boolean,
  ) => { readonly ok: true; readonly organization: QuorlOrg | null } | Refusal
  'verdile:get-cached-token': () => { readonly access_token: string | null }
  'verdile:set-user-key': (key: string) => Outcome
  'verdile:list-orgs': () => QuorlOrgList
  'verdile:switch-org': (organizationId: string) => QuorlOrgSwitch
  'verdile:brand-images': (addresses: BrandImages | null) => BrandImages | null
  'verdile:org-icon-uris': (
    addresses: Readonly<Record<string, string>>,
  ) => Readonly<Record<string, string>>

  'oauth:connect': (
    options: BuiltInOAuthOptions | OAuthConnectOptions,
  ) => BuiltInOAuthResult | OAuthConnectResult
  'oauth:cancel': () => true
  'oauth:take-refresh-errors': () => readonly OAuthRefreshError[]
  'keychain:revoke': (connection: ConnectionAccount) => Outcome
  'connections:set-access-mode': (
    change: ConnectionRef & { readonly accessMode: AccessMode },
  ) => AccessModeResult
  'connections:custom-mcp-connect': (options: CustomMcpConnectOptions) => CustomMcpAnswer<{
    /**
     * The later calls for tools, reconnecting, disconnecting and the summary name a connection by
     * such an `id`, so the page has to keep it. The record is the type argument of
     * `CustomMcpAnswer`, as on the other custom MCP channels except
     * `connections:custom-mcp-available`, which answers with a bare boolean.
     */
    readonly id: string
    /**
     * `connections:custom-mcp-summary` answers with `label` and `serverUrl` too, so a page that
     * has kept only the `id` can ask for both again.
     */
    readonly label: string
    readonly serverUrl: string
    /**
     * A count as of this answer, not a list. It doesn't follow later changes:
     * `connections:custom-mcp-set-tools` answers with names, so a page that shows the number has
     * to work it out anew from those.
     */
    readonly toolsOn: number
    /**
     * Stands in the same record as `id`, so a connection can exist while this is true. Read it
     * together with `toolsOn`: a count of 0 alone doesn't tell whether no tool is turned on or the
     * tools could not be had.
     */
    readonly toolsUnavailable: boolean
  }>
  'connections:custom-mcp-tools': (connection: {
    /**
     * The request carries neither address nor key, so the main process has to find the connection
     * from the `id` alone. The answer lists `CustomMcpTool` records, while the channel for setting
     * tools takes plain strings: a page has to turn the one into the other before it sends a
     * selection back.
     */
    readonly id: string
  }) => CustomMcpAnswer<{ readonly tools: readonly CustomMcpTool[] }>
  'connections:custom-mcp-set-tools': (change: {
    readonly id: string
    /**
     * The request has no field that says whether a tool is added or taken away, so the list has to
     * stand for the whole selection. With `a` and `b` on and `c` to be added, a caller sends all
     * three, not `c` alone. An empty list fits the type as well. The answer has a list of its own,
     * and the type doesn't promise that it equals the one sent.
     */
    readonly tools: readonly string[]
  }) => CustomMcpAnswer<{ readonly tools: readonly string[] }>
  'connections:custom-mcp-reconnect': (options: {
    /**
     * The answer is typed as a plain `object` and declares no new `id`, label or count of tools.
     * The page goes on with the `id` it has, and asks the summary or tools channel if it needs
     * fresh values.
     */
    readonly id: string
    /**
     * Optional, so a handler has to cope with `undefined` as well as with an empty list. The same
     * call can be made without hosts and made again with them, under the same `id`.
     */
    readonly confirmedLoginHosts?: readonly string[]
  }) => CustomMcpAnswer<object>
  'connections:custom-mcp-disconnect': (connection: {
    /**
     * The answer tells about revoking in a field of its own. It can arrive with `revoked: false`,
     * so a page must not take the arrival of an answer as proof that access was revoked.
     */
    readonly id: string
  }) => CustomMcpAnswer<{ readonly revoked: boolean }>
  'connections:custom-mcp-available': () => boolean
  'connections:custom-mcp-summary': (connection: {
    /**
     * Gives less than connecting does: there is no count of tools here and no word on whether they
     * can be had.
     */
    readonly id: string
  }) => CustomMcpAnswer<{ readonly label: string; readonly serverUrl: string }>
  'notion:search-pages': (search: { readonly name: string; readonly query: string }) => PostResult
  'notion:fetch-page': (wanted: { readonly name: string; readonly page: string }) => PostResult
  'publish:with-approval': (options: PublishOptions) => PostResult
  'oauth:pick-drive-files': (options: DrivePickOptions) => DrivePickResult
  'oauth:cancel-picker': () => true

  'app:ui-version': () => VersionAnswer
  'app:open-external': (url: string) => void
  'shell:show-item-in-folder': (path: string) => Outcome
  'code:pick-folder': () => FolderPick
  'coding:detect-cli': () => CodingToolStatus
  'coding:keep-message': (taskId: string, text: string) => void
  'coding:terminal-start': (
    taskId: string,
    options: CodingTerminalOptions,
    columns: number,
    rows: number,
  ) => Outcome
  'coding:terminal-input': (taskId: string, data: string) => void
  'coding:terminal-resize': (taskId: string, columns: number, rows: number) => void
  'coding:terminal-is-running': (taskId: string) => boolean
  'coding:terminals-at-work': () => number
  'coding:terminal-kill': (taskId: string) => void
  'coding:remove-task': (taskId: string, projectPath: string) => void

  'browser:ready': () => void
  'browser:show': (
    sessionId: string,
    bounds: StageBounds,
  ) => { readonly exists: boolean; readonly drawn: boolean }
  'browser:hide': () => void
  'browser:set-bounds': (bounds: StageBounds) => { readonly drawn: boolean }
  'browser:navigate': (sessionId: string, where: 'back' | 'forward' | 'reload') => void
  /** What is only offered leaves a browser that is open already as it is. */
  'browser:open': (sessionId: string, url: string | null, isOffer: boolean) => void
  'browser:activate-tab': (sessionId: string, tabId: string) => void
  'browser:take-over': (sessionId: string) => void
  'browser:hand-back': (sessionId: string) => void
  /** Gives the keyboard to the page that shows. */
  'browser:focus-page': (sessionId: string) => void
  'browser:answer-login': (sessionId: string, answer: LoginAnswer | null) => void
  'app:answer-dialog': (answer: BrowserDialogAnswer) => void
  'browser:answer-dialog': (sessionId: string, answer: BrowserDialogAnswer) => void
  'browser:answer-download': (sessionId: string, downloadId: string, save: boolean) => void
  'browser:clear-data': () => { readonly ok: boolean }

  'server:get-info': () => ServerInfo
  'server:toggle': () => ServerToggleResult
  'server:start': () => ServerToggleResult
  'server:stop': () => { readonly running: false; readonly port: number }
  'server:get-diagnostics': () => ServerDiagnostics
  'shell:open-path': (path: string) => OpenOutcome
}

/** What the main process tells the page unasked. */
export interface Pushes {
  'install:log': [text: string]
  'install:progress': [steps: readonly InstallStep[]]
  'install:done': []
  'install:error': [message: string]
  'install:cancelled': []
  'ui:update-status': [status: UiUpdateStatus]
  'shell:update-status': [snapshot: ShellUpdateSnapshot]
  'server:update-status': [notice: ServerUpdateNotice]
  'verdile:auth-changed': [state: { readonly authenticated: boolean }]
  'verdile:credential-changed': []
  'oauth:refresh-error': [error: OAuthRefreshError]
  'app:window-visibility': [visible: boolean]
  /** Without a path, nothing was saved. */
  'app:download-ended': [name: string, path: string | null]
  /** Of a page that the agent made. Null once it is answered. */
  'app:page-dialog': [dialog: BrowserDialog | null]
  'coding:terminal-data': [taskId: string, data: string]
  'coding:terminal-exit': [taskId: string, exitCode: number]
  'browser:state': [state: BrowserState]
  'browser:registered': []
}

/**
 * Taken from the table, not from `IPC`: a name that has only a constant, such as `terms:accept`,
 * is no request channel, and `Ask` refuses it. `IPC` is declared `as const`, so
 * `IPC.INSTALL_CHECK` has the type `'install:check'` and fits here; as a mere `string` it would
 * not. Rows name the bare answer, because `Ask` adds the promise: `coding:terminal-is-running`
 * becomes a function from `taskId` to `Promise<boolean>`. A row that named a promise itself would
 * be wrapped twice.
 */
export type RequestChannel = keyof Requests
/**
 * Shares no name with the requests, so mixing up `Ask` and `Listen` fails to compile. The order
 * within a tuple is the order of the listener's arguments: `coding:terminal-exit` gives a listener
 * `taskId` first and `exitCode` second, and an empty tuple, as for `install:done`, gives it none.
 * Whoever reorders a tuple has to change sender and listeners together; where two neighbours are
 * both strings, as in `coding:terminal-data`, the compiler won't notice a swap.
 */
export type PushChannel = keyof Pushes

/** What the page calls: the arguments of a channel, and a promise of its answer. */
export type Ask<Channel extends RequestChannel> = (
  ...args: Parameters<Requests[Channel]>
) => Promise<ReturnType<Requests[Channel]>>

/** What the page gives a callback to, and what it ends the subscription with. */
export type Listen<Channel extends PushChannel> = (
  listener: (...values: Pushes[Channel]) => void,
) => () => void
