import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import { normalizeExternalBrowserUrl } from '../../../shared/external-url'
import { IPC } from '../../../shared/ipc-channels'
import type { OpenOutcome, Outcome, VersionAnswer } from '../../../shared/ipc-records'
import type { OsServices } from '../../../shell/types'
import { buildKindStrict } from '../../home/brisel-home'
import { awaitBootSettled } from '../../server/boot-gate'
import { getAppDisplayVersion } from '../../home/app-version'
import { getCachedVersion } from '../../updates/page/ui-cache'
import { pickCodeFolder } from '../folder-picker'
import { messageOf } from '../../../node/fetch-error'
import { startsProgram } from '../../system/starts-program'
import { answer, hasPage } from '../../system/ipc'
import { registerKeepAwakeHandlers } from '../keep-awake'

const isPath = (path: unknown): path is string => typeof path === 'string' && path !== ''

/** What a step with the system came to: it may answer what went wrong, or throw it. */
async function attempt(step: () => Promise<string | void>): Promise<Outcome> {
  try {
    const reason = await step()
    return reason ? { ok: false, reason } : { ok: true }
  } catch (error) {
    return { ok: false, reason: messageOf(error) }
  }
}

async function showInFolder(os: OsServices, path: unknown): Promise<Outcome> {
  if (!isPath(path)) return { ok: false, reason: 'empty path' }
  const item = resolve(path)
  if (!existsSync(item)) return { ok: false, reason: 'file not found' }
  return attempt(() => os.showInFolder(item))
}

/** An agent writes files, and a press on one of them must not start a program. It is shown instead. */
async function openPath(os: OsServices, path: string): Promise<OpenOutcome> {
  if (!(await startsProgram(path))) return attempt(() => os.openPath(path))
  const shown = await showInFolder(os, path)
  return shown.ok ? { ok: true, isShownInFolder: true } : shown
}

function versions(): VersionAnswer {
  const updated = getCachedVersion()
  return {
    app: getAppDisplayVersion(),
    ui: updated,
    source: updated === null ? 'bundled' : 'ota',
    buildKind: buildKindStrict(),
  }
}

export function registerSystemHandlers(os: OsServices): void {
  answer(IPC.BOOT_AWAIT_READY, async () => {
    await awaitBootSettled()
    return { ready: true }
  })
  answer(IPC.OPEN_EXTERNAL, async (address) => {
    const url = normalizeExternalBrowserUrl(address)
    if (url !== null) await os.openExternal(url)
  })
  answer('shell:open-path', async (path: unknown) =>
    isPath(path) ? openPath(os, path) : { ok: false, reason: 'empty path' },
  )
  answer(IPC.SHOW_ITEM_IN_FOLDER, (path) => showInFolder(os, path))
  answer(IPC.CODE_PICK_FOLDER, () =>
    pickCodeFolder(hasPage() ? (options) => os.pickFolder(options) : null),
  )
  answer(IPC.APP_UI_VERSION, versions)
  registerKeepAwakeHandlers(os.power)
}
