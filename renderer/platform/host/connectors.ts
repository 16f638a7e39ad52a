/*
 * Wraps the bridge members for connected accounts, custom MCP servers, Notion pages and the drive
 * picker. Callers pass separate arguments, and most wrappers pack them into the single object that
 * the bridge member takes. Where a member is missing, the answer is a refusal, null or an empty
 * value instead of an exception. Only the drive picker has a second way, through a web module in a
 * plain page.
 */
import type {
  AccessMode,
  CustomMcpRefusal,
  DrivePickOptions,
  DrivePickResult,
} from '../../../shared/ipc-records'
import { ask, desktopOnly, isDesktop, listen, member, tell, unsupported } from './bridge'
import { loadWebModule } from './web-modules'

/**
 * One refusal for all custom MCP questions, so callers can test the same `code` whichever of them
 * they asked.
 */
const noCustomMcp = (): CustomMcpRefusal => ({
  ok: false,
  code: 'unavailable',
  reason: 'Custom MCP servers need the desktop app.',
})

const summary = ask('customMcpSummary', noCustomMcp)
const tools = ask('customMcpTools', noCustomMcp)
const setTools = ask('customMcpSetTools', noCustomMcp)
const reconnect = ask('customMcpReconnect', noCustomMcp)
const disconnect = ask('customMcpDisconnect', noCustomMcp)
const revoke = ask(
  'keychainRevoke',
  desktopOnly('Disconnecting this account is available in the desktop app.'),
)
/**
 * Null from this and the two Notion questions below means that the shell does not offer them,
 * which is no refusal with a reason.
 */
const setAccessMode = ask('setConnectionAccessMode', () => null)
const searchNotion = ask('notionSearchPages', () => null)
const fetchNotion = ask('notionFetchPage', () => null)
const cancelPicker = tell('oauthCancelPicker')

async function pickDriveFiles(
  engine: string,
  name: string,
  accountEmail: string,
  fileIds?: readonly string[],
  projectName?: string,
): Promise<DrivePickResult> {
  const options: DrivePickOptions = { engine, name, accountEmail, fileIds, projectName }
  const pick = member('oauthPickDriveFiles')
  if (pick) return pick(options)
  // A desktop shell without the member does not try the page's picker and gets the refusal. A
  // plain page gets it only when the module yields no picker or no result.
  const picker = isDesktop ? undefined : await loadWebModule('drivePicker')
  return picker?.pickDriveFilesInPage(options) ?? noDrivePicker()
}
const noDrivePicker = desktopOnly('Picking files from a drive needs a newer desktop app.')

/** Accounts and servers that the agent may use. */
export const connectors = {
  oauthConnect: ask(
    'oauthConnect',
    desktopOnly('The desktop app connects accounts this way; the web app redirects instead.'),
  ),
  oauthCancel: tell('oauthCancel'),
  onOAuthRefreshError: listen('onOAuthRefreshError'),
  /** Each is given once, also where it came before anybody listened. */
  takeOAuthRefreshErrors: ask('takeOAuthRefreshErrors', () => []),
  keychainRevoke: (engine: string, name: string, accountEmail: string) =>
    revoke({ engine, name, accountEmail }),
  setConnectionAccessMode: (engine: string, name: string, accessMode: AccessMode) =>
    setAccessMode({ engine, name, accessMode }),
  // Comparing with true turns the undefined of a missing member into a plain false.
  customMcpAvailable: async (): Promise<boolean> =>
    (await member('customMcpAvailable')?.()) === true,
  customMcpConnect: ask('customMcpConnect', noCustomMcp),
  customMcpSummary: (id: string) => summary({ id }),
  customMcpTools: (id: string) => tools({ id }),
  customMcpSetTools: (id: string, names: readonly string[]) => setTools({ id, tools: names }),
  // Without hosts the key is left out altogether: `customMcpReconnect('a')` sends `{ id: 'a' }`.
  // An empty list is truthy and is still sent as `[]`.
  customMcpReconnect: (id: string, confirmedLoginHosts?: readonly string[]) =>
    reconnect({ id, ...(confirmedLoginHosts && { confirmedLoginHosts }) }),
  customMcpDisconnect: (id: string) => disconnect({ id }),
  notionSearchPages: (name: string, query: string) => searchNotion({ name, query }),
  notionFetchPage: (name: string, page: string) => fetchNotion({ name, page }),
  /** Null in a hosted page, which publishes by itself. */
  publishWithApproval: ask('publishWithApproval', () => (isDesktop ? unsupported() : null)),
  pickDriveFiles,
  // In a plain page the first call finds no member and simply resolves, so the page's own picker
  // is then cancelled. On the desktop the first call is all there is.
  async cancelDrivePicker(): Promise<void> {
    await cancelPicker()
    if (!isDesktop) (await loadWebModule('drivePicker'))?.cancelDrivePickerInPage()
  },
}
