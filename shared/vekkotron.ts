import type { Ask, Listen } from './ipc-channels'
import type { RendererAccountSession } from './ipc-records'

/** The pane of the in-app browser. Missing where the shell cannot embed views. */
export interface VekkotronBrowser {
  readonly ready: Ask<'browser:ready'>
  readonly show: Ask<'browser:show'>
  readonly hide: Ask<'browser:hide'>
  readonly setBounds: Ask<'browser:set-bounds'>
  readonly open: Ask<'browser:open'>
  readonly back: (sessionId: string) => Promise<void>
  readonly forward: (sessionId: string) => Promise<void>
  readonly reload: (sessionId: string) => Promise<void>
  readonly activateTab: Ask<'browser:activate-tab'>
  readonly takeOver: Ask<'browser:take-over'>
  readonly handBack: Ask<'browser:hand-back'>
  readonly answerLogin: Ask<'browser:answer-login'>
  readonly answerDialog: Ask<'browser:answer-dialog'>
  readonly answerDownload: Ask<'browser:answer-download'>
  readonly clearData: Ask<'browser:clear-data'>
  readonly onState: Listen<'browser:state'>
}

/**
 * `window.vekkotron`: all that the page has of the desktop. It is built anew at every load, before
 * the page's first script. A page that can outlive its shell tests for a member before it calls it.
 */
export interface VekkotronBridge {
  readonly serverPort: number | null
  readonly codeControlPlaneOrigin: string | null
  readonly codeModeAvailable: boolean
  readonly consoleOrigin: string
  readonly identityOrigin: string
  readonly supportsDocumentPreview: boolean
  readonly supportsInAppBrowser: boolean
  readonly browser?: VekkotronBrowser
  readonly onBrowserRegistered: Listen<'browser:registered'>

  readonly checkInstall: Ask<'install:check'>
  readonly startInstall: Ask<'install:start'>
  readonly cancelInstall: Ask<'install:cancel'>
  readonly serverInfo: Ask<'server:get-info'>
  readonly serverStart: Ask<'server:start'>
  readonly serverStop: Ask<'server:stop'>
  readonly serverToggle: Ask<'server:toggle'>
  readonly serverDiagnostics: Ask<'server:get-diagnostics'>

  readonly oauthConnect: Ask<'oauth:connect'>
  readonly oauthCancel: Ask<'oauth:cancel'>
  readonly keychainRevoke: Ask<'keychain:revoke'>
  readonly setConnectionAccessMode: Ask<'connections:set-access-mode'>
  readonly customMcpConnect: Ask<'connections:custom-mcp-connect'>
  readonly customMcpTools: Ask<'connections:custom-mcp-tools'>
  readonly customMcpSetTools: Ask<'connections:custom-mcp-set-tools'>
  readonly customMcpReconnect: Ask<'connections:custom-mcp-reconnect'>
  readonly customMcpDisconnect: Ask<'connections:custom-mcp-disconnect'>
  readonly customMcpAvailable: Ask<'connections:custom-mcp-available'>
  readonly customMcpSummary: Ask<'connections:custom-mcp-summary'>
  readonly notionSearchPages: Ask<'notion:search-pages'>
  readonly notionFetchPage: Ask<'notion:fetch-page'>
  readonly publishWithApproval: Ask<'publish:with-approval'>
  readonly onOAuthRefreshError: Listen<'oauth:refresh-error'>
  readonly oauthPickDriveFiles: Ask<'oauth:pick-drive-files'>
  readonly oauthCancelPicker: Ask<'oauth:cancel-picker'>

  readonly verdileLogin: Ask<'verdile:login'>
  readonly verdileSignup: Ask<'verdile:signup'>
  readonly verdileRefresh: Ask<'verdile:refresh'>
  readonly verdileFinalize: Ask<'verdile:finalize'>
  /** A member of its own, so that a page can tell whether this shell keeps the person's choice. */
  readonly verdileFinalizeChosen: (organizationId: string) => ReturnType<Ask<'verdile:finalize'>>
  readonly verdileGetCachedToken: Ask<'verdile:get-cached-token'>
  readonly verdileSetUserKey: Ask<'verdile:set-user-key'>
  readonly verdileListOrgs: Ask<'verdile:list-orgs'>
  readonly verdileSwitchOrg: Ask<'verdile:switch-org'>
  readonly verdileBrandImages: Ask<'verdile:brand-images'>
  readonly verdileOrgIconUris: Ask<'verdile:org-icon-uris'>
  readonly onVerdileAuthChanged: Listen<'verdile:auth-changed'>
  readonly onVerdileCredentialChanged: Listen<'verdile:credential-changed'>

  readonly openPath: Ask<'shell:open-path'>
  readonly showItemInFolder: Ask<'shell:show-item-in-folder'>
  readonly pickCodeFolder: Ask<'code:pick-folder'>
  readonly detectClaudeCode: Ask<'coding:detect-cli'>
  readonly startCodingTerminal: Ask<'coding:terminal-start'>
  readonly sendCodingTerminalInput: Ask<'coding:terminal-input'>
  readonly resizeCodingTerminal: Ask<'coding:terminal-resize'>
  readonly isCodingTerminalRunning: Ask<'coding:terminal-is-running'>
  readonly killCodingTerminal: Ask<'coding:terminal-kill'>
  readonly removeCodingTask: Ask<'coding:remove-task'>
  readonly onCodingTerminalData: Listen<'coding:terminal-data'>
  readonly onCodingTerminalExit: Listen<'coding:terminal-exit'>
  readonly onWindowVisibility: Listen<'app:window-visibility'>
  readonly onDownloadEnded: Listen<'app:download-ended'>

  readonly onInstallLog: Listen<'install:log'>
  readonly onInstallProgress: Listen<'install:progress'>
  readonly onInstallDone: Listen<'install:done'>
  readonly onInstallError: Listen<'install:error'>
  readonly onInstallCancelled: Listen<'install:cancelled'>

  readonly getAccessToken: Ask<'auth:get-access-token'>
  readonly logout: Ask<'auth:logout'>
  readonly accountOwnershipPending: Ask<'account:ownership-pending'>
  readonly accountSession: RendererAccountSession
  readonly decideAccountOwnership: (
    accountId: string,
    keepExisting: boolean,
  ) => ReturnType<Ask<'account:ownership-decide'>>

  readonly getUsageEventsPref: Ask<'usage-events:get'>
  readonly setUsageEventsPref: Ask<'usage-events:set'>
  readonly readSettings: Ask<'settings:read'>
  readonly saveSettings: Ask<'settings:save'>
  readonly checkConfigured: Ask<'settings:check-configured'>
  readonly validateProvider: Ask<'settings:validate'>
  readonly restartServer: Ask<'server:restart'>

  readonly checkForUpdate: Ask<'ui:update-check'>
  readonly applyUpdate: Ask<'ui:update-apply'>
  readonly getShellUpdate: Ask<'ui:shell-update-get'>
  readonly getShellAutoUpdate: Ask<'shell:update-get'>
  readonly checkShellAutoUpdate: Ask<'shell:update-check'>
  readonly downloadShellAutoUpdate: Ask<'shell:update-download'>
  readonly installShellAutoUpdate: Ask<'shell:update-install'>
  readonly onShellAutoUpdate: Listen<'shell:update-status'>
  readonly onUpdateStatus: Listen<'ui:update-status'>
  readonly drainUpdateJournal: Ask<'update:journal-drain'>
  readonly ackUpdateJournal: Ask<'update:journal-ack'>
  readonly setScheduleKeepAwake: Ask<'schedules:keep-awake'>

  readonly awaitBootReady: Ask<'boot:await-ready'>
  readonly getPlatform: () => string
  readonly getUIVersion: Ask<'app:ui-version'>
  readonly openExternal: Ask<'app:open-external'>
  /** The path of a picked or dropped file; empty where it has none. */
  readonly getPathForFile: (file: unknown) => string
}
