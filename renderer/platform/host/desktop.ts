import { normalizeExternalBrowserUrl } from '../../../shared/external-url'
import { isBuildKind, type BuildKind } from '../../../shared/updates/channels'
import { isRecord, readText, textOf } from '../../../shared/json'
import { ask, desktopOnly, listen, member, send, unsupported } from './bridge'

export interface VersionInfo {
  readonly app: string
  /** Null while the page that came with the app, or with the server, is shown. */
  readonly ui: string | null
  readonly source: 'ota' | 'bundled' | 'web'
  readonly buildKind: BuildKind | null
}

const WEB_VERSION: VersionInfo = { app: '', ui: null, source: 'web', buildKind: null }

export async function getVersionInfo(): Promise<VersionInfo> {
  const answer: unknown = await member('getUIVersion')?.()
  if (!isRecord(answer)) return WEB_VERSION
  const { source, buildKind } = answer
  const told = readText(answer['ui']) ?? null
  const ui = told === 'bundled' ? null : told
  return {
    app: textOf(answer['app']),
    ui,
    source: source === 'ota' || source === 'bundled' ? source : ui ? 'ota' : 'bundled',
    buildKind: typeof buildKind === 'string' && isBuildKind(buildKind) ? buildKind : null,
  }
}

async function getUIVersion(): Promise<string> {
  const ask = member('getUIVersion')
  if (!ask) return 'web'
  // Older shells answered the version alone.
  const answer: unknown = await ask()
  if (typeof answer === 'string') return answer
  return (isRecord(answer) && (readText(answer['ui']) ?? readText(answer['app']))) || 'unknown'
}

async function openExternal(address: string): Promise<void> {
  const open = member('openExternal')
  if (open) return open(address)
  const safe = normalizeExternalBrowserUrl(address)
  if (safe) window.open(safe, '_blank', 'noopener,noreferrer')
}

/** An empty tab that is steered once its address is known. */
export interface PendingTab {
  /** False for an address that must not be opened. */
  readonly navigate: (address: string) => boolean
  readonly close: () => void
}

/** A page may open a tab only while it handles a click: this one waits for its address. */
function openPendingTab(): PendingTab | null {
  const tab = openEmptyTab()
  if (!tab) return null
  return {
    navigate(address) {
      const safe = normalizeExternalBrowserUrl(address)
      if (safe && !tab.closed) tab.location.replace(safe)
      return safe !== null
    },
    close() {
      try {
        tab.close()
      } catch {
        // The person closed it already.
      }
    },
  }
}

function openEmptyTab(): Window | null {
  try {
    const tab = window.open('', '_blank')
    // What opens there must not be able to steer this page.
    if (tab) tab.opener = null
    return tab
  } catch {
    return null
  }
}

/** The path of a picked or dropped file. Null where it has none, as in a hosted page. */
function getPathForFile(file: File): string | null {
  try {
    return member('getPathForFile')?.(file) || null
  } catch {
    return null
  }
}

/** The system around the window: files, folders, other programs, versions. */
export const desktop = {
  openExternal,
  openPendingTab,
  openPath: ask('openPath', unsupported),
  showItemInFolder: ask('showItemInFolder', unsupported),
  pickCodeFolder: ask(
    'pickCodeFolder',
    desktopOnly('Folder selection is available in the desktop app.'),
  ),
  getPathForFile,
  onWindowVisibility: listen('onWindowVisibility'),
  /** Of a file that this page saved. The desktop has no list of downloads that would tell. */
  onDownloadEnded: listen('onDownloadEnded'),
  /** What a page of the agent asks with `confirm` and its like. It stands still until it is answered. */
  onPageDialog: listen('onPageDialog'),
  answerPageDialog: send('answerPageDialog'),
  /** Holds off the system's sleep while a scheduled task is near. */
  setScheduleKeepAwake: send('setScheduleKeepAwake'),
  getUIVersion,
  getVersionInfo,
}
