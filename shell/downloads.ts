import { constants } from 'node:fs'
import { copyFile, mkdir, readdir, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { shortNameParts } from '../shared/text/short-name'
import { createDownloadPauser } from './download-pauser'
import type { DownloadPauser } from './download-pauser'
import { createListeners } from './listeners'
import type { Listeners } from './listeners'
import type { Connection } from './browser/pipe'
import type { Download, Off, View } from './types'
import type { ViewRegistry } from './view/registry'

export interface DownloadFolders {
  /** Where unfinished files lie, under names that no page chose. */
  readonly staging: string
  /** Where a file goes that nobody gave a place. */
  readonly downloads: string
}

/** The downloads of the browser, told to whoever listens for the partition that they belong to. */
export interface Downloads {
  onDownload(partition: string, listener: (download: Download) => void): Off
}

type EndState = 'completed' | 'cancelled' | 'failed'

interface Running {
  readonly download: Download
  progress(received: number, total: number | null): void
  end(state: EndState): void
}

export async function createDownloads(
  connection: Connection,
  views: Pick<ViewRegistry, 'viewOfFrame' | 'partitionOf'>,
  folders: DownloadFolders,
): Promise<Downloads> {
  const { root } = connection
  const listeners = new Map<string, Listeners<[Download]>>()
  const running = new Map<string, Running>()
  const pauser = createDownloadPauser(connection, join(folders.staging, 'extension'))
  root.on('Browser.downloadWillBegin', ({ frameId, guid, url, suggestedFilename }) => {
    const view = views.viewOfFrame(frameId)
    const stop = () => root.tell('Browser.cancelDownload', { guid })
    // Without a page that asked, nobody could say where the file belongs.
    if (!view) return stop()
    const begun = { guid, url, suggestedName: suggestedFilename, view }
    const each = runDownload(begun, folders, pauser, stop)
    running.set(guid, each)
    listeners.get(views.partitionOf(view))?.emit(each.download)
  })
  root.on('Browser.downloadProgress', ({ guid, state, receivedBytes, totalBytes }) => {
    const each = running.get(guid)
    if (!each) return
    each.progress(receivedBytes, totalBytes > 0 ? totalBytes : null)
    if (state === 'inProgress') return
    running.delete(guid)
    each.end(state === 'completed' ? 'completed' : 'failed')
  })
  connection.onClosed(() => running.forEach((each) => each.end('failed')))
  await emptyFolder(folders.staging).catch(() => undefined)
  root.tell('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folders.staging,
    eventsEnabled: true,
  })
  return {
    onDownload(partition, listener) {
      const own = listeners.get(partition) ?? createListeners<[Download]>()
      listeners.set(partition, own)
      return own.add(listener)
    },
  }
}

/** The folder itself stays: on a full disk there may be no room for a new one, and the app opens all the same. */
async function emptyFolder(path: string): Promise<void> {
  await mkdir(path, { recursive: true, mode: 0o700 })
  const names = await readdir(path)
  await Promise.all(names.map((name) => rm(join(path, name), { recursive: true, force: true })))
}

interface Begun {
  readonly guid: string
  readonly url: string
  readonly suggestedName: string
  readonly view: View
}

function runDownload(
  { guid, ...about }: Begun,
  folders: DownloadFolders,
  pauser: DownloadPauser,
  stop: () => void,
): Running {
  const staged = join(folders.staging, guid)
  const progressed = createListeners<[{ received: number; total: number | null }]>()
  const done = createListeners<[EndState, string | null]>()
  let target: string | null = null
  let wasCancelled = false
  let isPaused = false
  // Pausing takes a moment, and a later wish must not overtake an earlier one.
  let switching: Promise<unknown> = Promise.resolve()
  const setPaused = (paused: boolean) => {
    if (isPaused === paused) return
    isPaused = paused
    switching = switching.then(() => pauser.set(guid, paused))
  }
  return {
    download: {
      ...about,
      saveTo: (path) => void (target = path),
      pause: () => setPaused(true),
      resume: () => setPaused(false),
      cancel() {
        wasCancelled = true
        stop()
      },
      onProgress: (listener) => progressed.add(listener),
      onDone: (listener) => done.add(listener),
    },
    progress: (received, total) => progressed.emit({ received, total }),
    end(state) {
      void (async () => {
        if (state !== 'completed') {
          await rm(staged, { force: true })
          return done.emit(wasCancelled ? 'cancelled' : state, null)
        }
        const path = await (
          target === null
            ? placeUnderFreeName(staged, folders.downloads, about.suggestedName)
            : moveFile(staged, target)
        ).catch(() => null)
        if (path === null) await rm(staged, { force: true })
        done.emit(path === null ? 'failed' : 'completed', path)
      })()
    },
  }
}

/** Moves a file, also to another disk. What stands there is replaced. */
export async function moveFile(staged: string, target: string): Promise<string> {
  await mkdir(dirname(target), { recursive: true })
  await rename(staged, target).catch(async () => {
    // The folders lie on different disks.
    await copyFile(staged, target)
    await rm(staged)
  })
  return target
}

/** "report.pdf", else "report (1).pdf" and so on. An existing file is never replaced. */
async function placeUnderFreeName(staged: string, folder: string, name: string): Promise<string> {
  await mkdir(folder, { recursive: true })
  // The browser has already made the name safe for this system; this keeps it in the folder.
  const [stem, ending] = shortNameParts(name.replaceAll(/[\\/]/g, '_') || 'download')
  for (let count = 0; ; count += 1) {
    const free = join(folder, `${stem}${count === 0 ? '' : ` (${count})`}${ending}`)
    try {
      await copyFile(staged, free, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE)
      await rm(staged)
      return free
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}
