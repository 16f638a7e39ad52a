import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Connection, Session } from './browser/pipe'

/**
 * The browser's protocol can cancel a download but not pause it; its extensions can. So one of our
 * own is loaded when a download is first to be paused. It holds no code: we call from outside.
 */
const manifest = {
  manifest_version: 3,
  name: 'Brisel downloads',
  version: '1',
  permissions: ['downloads'],
  background: { service_worker: 'worker.js' },
}

export interface DownloadPauser {
  /** Answers whether the browser did it. `file` is the name under which it stores the download. */
  set(file: string, paused: boolean): Promise<boolean>
}

export function createDownloadPauser(connection: Connection, folder: string): DownloadPauser {
  let worker: Promise<Session> | null = null
  const openWorker = (): Promise<Session> => {
    worker ??= loadExtension(connection, folder).then((session) => {
      session.onDetached(() => (worker = null))
      return session
    })
    worker.catch(() => (worker = null))
    return worker
  }
  return {
    async set(file, paused) {
      const call = `(${switchDownload.toString()})(${JSON.stringify(file)}, ${paused})`
      try {
        const session = await openWorker()
        const { result } = await session.send('Runtime.evaluate', {
          expression: call,
          awaitPromise: true,
          returnByValue: true,
        })
        return result.value === true
      } catch {
        return false
      }
    },
  }
}

async function loadExtension(connection: Connection, folder: string): Promise<Session> {
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, 'manifest.json'), JSON.stringify(manifest))
  await writeFile(join(folder, 'worker.js'), '')
  const { id } = await connection.root.send('Extensions.loadUnpacked', { path: folder })
  const address = `chrome-extension://${id}/worker.js`
  for (let tries = 0; tries < 1_000; tries += 1) {
    const { targetInfos } = await connection.root.send('Target.getTargets', { filter: [{}] })
    const target = targetInfos.find(({ url }) => url === address)
    if (target) return connection.attach(target.targetId)
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  throw new Error('The extension for downloads did not start')
}

declare const chrome: {
  readonly downloads: {
    search(query: object): Promise<readonly { readonly id: number; readonly filename: string }[]>
    pause(id: number): Promise<void>
    resume(id: number): Promise<void>
  }
}

/** Runs in the extension. A download that has only just begun has no file yet, so it looks again. */
async function switchDownload(file: string, paused: boolean): Promise<boolean> {
  for (let tries = 0; tries < 1_000; tries += 1) {
    const running = await chrome.downloads.search({ state: 'in_progress' })
    const item = running.find(({ filename }) => filename.includes(file))
    // In its first moments the browser may refuse.
    const done =
      item && (paused ? chrome.downloads.pause(item.id) : chrome.downloads.resume(item.id))
    const isDone = await done?.then(
      () => true,
      () => false,
    )
    if (isDone) return true
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  return false
}
