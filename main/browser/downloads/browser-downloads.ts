/*
 * Takes the files that pages save and sees them into the account's folder among the person's
 * downloads. If the person holds the browser, the file is written there directly. Otherwise it is
 * paused in a staging folder until the person's answer and the end of the transfer have both come,
 * in either order, and is then moved or removed. Each step is reported through the task's hooks,
 * and a file counts as completed only once it is marked.
 */
import { randomBytes } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { diagnostic } from '../../../shared/diagnostics'
import { moveFile } from '../../../shell/downloads'
import type { Download } from '../../../shell/types'
import { makePrivateFolder } from '../../home/claims'
import type { TabHooks } from '../tab-types'
import { accountDownloadsFolder, ReservedPaths, uniqueDownloadPath } from './download-place'

const STAGING_DIR = 'browser-downloads'
/** A page can't pile up files that nobody asked for. */
const MAX_WAITING = 5

interface Place {
  readonly id: string
  readonly download: Download
  readonly hooks: TabHooks
  /** The account's own among the person's downloads. */
  readonly folder: string
}
/** A file that came while the agent worked: it waits for the person, out of sight. */
interface Waiting extends Place {
  /**
   * The name shown with the question. It isn't reserved, so the file may land under another one.
   */
  readonly name: string
  readonly staged: string
  /** None until the person answers. */
  isWanted: boolean | null
  /**
   * Set when the transfer ends before the answer. Its end isn't told again, so answer must then
   * finish the matter itself.
   */
  hasArrived: boolean
}
type End = 'completed' | 'cancelled' | 'interrupted'

const warn = (event: string, error?: unknown): void =>
  diagnostic('main.browser-host', 'WARNING', event, error)

/** What pages save: at once where the person browses, and only with their word where the agent does. */
export class BrowserDownloads {
  readonly #downloads: string
  readonly #mark: (file: string) => Promise<void>
  readonly #waiting = new Map<string, Waiting>()
  readonly #reserved = new ReservedPaths()

  /** @param mark tells the system that a file is from the internet */
  constructor(downloads: string, mark: (file: string) => Promise<void>) {
    this.#downloads = downloads
    this.#mark = mark
  }

  /** What was waiting when the app last ended never goes on. */
  static async clearStaging(root: string): Promise<void> {
    await rm(join(root, STAGING_DIR), { recursive: true, force: true }).catch((error: unknown) =>
      warn('browser_host_could_not_clear_staged_downloads', error),
    )
  }

  /** @param hooks those of the task whose page saves; without one nobody could be asked */
  begin(root: string, download: Download, hooks: TabHooks | undefined): void {
    if (!hooks) {
      warn('browser_host_cancelled_a_download_no_task_owns')
      return download.cancel()
    }
    const folder = accountDownloadsFolder(this.#downloads, root)
    // The id also names the staged file, so the name that a page suggests has no part in that
    // path.
    const place = { id: randomBytes(6).toString('hex'), download, hooks, folder }
    const byPerson = hooks.personHolds()
    // Only this task's open questions count; transfers already agreed to don't. With five open,
    // the sixth is cancelled.
    if (!byPerson && this.#unanswered(hooks.sessionId).length >= MAX_WAITING)
      return refuse(place, 'cancelled')
    const staging = join(root, STAGING_DIR)
    try {
      makePrivateFolder(byPerson ? folder : staging)
    } catch (error) {
      warn('browser_host_could_not_place_a_download', error)
      return refuse(place, 'interrupted')
    }
    if (byPerson) this.#save(place)
    else this.#wait(place, staging)
  }

  answer(sessionId: string, id: string, isWanted: boolean): void {
    const waiting = this.#waiting.get(id)
    // An unknown id, another task's id and a second answer all end here without effect.
    if (waiting?.hooks.sessionId !== sessionId || waiting.isWanted !== null) return
    // Set before cancel or resume, since a cancel may report its end at once and #settle reads
    // this value.
    waiting.isWanted = isWanted
    if (waiting.hasArrived) void this.#settle(waiting, isWanted ? 'completed' : 'cancelled')
    else if (isWanted) {
      report(waiting, waiting.name, 'progressing')
      waiting.download.resume()
    } else waiting.download.cancel()
  }

  /** A task that closes takes its questions with it. */
  dropWaiting(sessionId: string): void {
    // The list is a copy, so answers may remove entries from the map while the loop runs.
    for (const { id } of this.#unanswered(sessionId)) this.answer(sessionId, id, false)
  }

  #unanswered(sessionId: string): readonly Waiting[] {
    return [...this.#waiting.values()].filter(
      ({ hooks, isWanted }) => hooks.sessionId === sessionId && isWanted === null,
    )
  }

  #save(place: Place): void {
    const path = uniqueDownloadPath(place.folder, place.download.suggestedName, this.#reserved)
    // Until the transfer writes its file, nothing on disk shows that the name is taken. Without
    // the reservation, two downloads of "Report.pdf" begun together would get the same path.
    this.#reserved.add(path)
    place.download.saveTo(path)
    report(place, basename(path), 'progressing')
    place.download.onDone(async (state) => {
      this.#reserved.delete(path)
      report(place, basename(path), await this.#endOf(state, path))
    })
  }

  #wait(place: Place, staging: string): void {
    const staged = join(staging, `${place.id}.part`)
    const { download, folder } = place
    const name = basename(uniqueDownloadPath(folder, download.suggestedName, this.#reserved))
    const waiting: Waiting = { ...place, name, staged, isWanted: null, hasArrived: false }
    // The entry is in place before the report, so that an answer finds it however soon it comes.
    this.#waiting.set(place.id, waiting)
    download.saveTo(staged)
    download.pause()
    report(place, name, 'waiting')
    download.onDone((state) => {
      // Pausing doesn't rule out that the transfer completes. If it does so unanswered, the file
      // stays staged and answer settles it later; any other end is settled now.
      if (state === 'completed' && waiting.isWanted === null) waiting.hasArrived = true
      else void this.#settle(waiting, state === 'failed' ? 'interrupted' : state)
    })
  }

  async #settle(waiting: Waiting, end: End): Promise<void> {
    // Removing the entry also lets only the first call go on, so a download is settled and
    // reported once.
    if (!this.#waiting.delete(waiting.id)) return
    if (end !== 'completed' || !waiting.isWanted) {
      await removeFile(waiting.staged)
      // A transfer can complete although the person refused, if the cancel came too late. The file
      // is removed all the same, and the report says cancelled.
      return report(waiting, waiting.name, end === 'completed' ? 'cancelled' : end)
    }
    // The name is worked out again, since it may have been taken during the wait: two files can
    // both wait as "a.txt", but they can't both land under it.
    const path = uniqueDownloadPath(waiting.folder, waiting.name, this.#reserved)
    this.#reserved.add(path)
    // The second handler covers only a failed move; #endOf deals with a failed mark itself.
    const saved = await moveFile(waiting.staged, path).then(
      () => this.#endOf('completed', path),
      async (error: unknown) => {
        warn('browser_host_could_not_place_a_download', error)
        await removeFile(waiting.staged)
        return 'interrupted' as const
      },
    )
    // Released only now that the file is either in place, and so takes the name itself, or gone.
    this.#reserved.delete(path)
    report(waiting, basename(path), saved)
  }

  /** A file is never left without its mark. */
  async #endOf(state: 'completed' | 'cancelled' | 'failed', path: string): Promise<End> {
    if (state !== 'completed') return state === 'failed' ? 'interrupted' : state
    try {
      await this.#mark(path)
      return 'completed'
    } catch (error) {
      warn('browser_host_could_not_mark_a_download', error)
      // The person is told that the download was interrupted, so no unmarked file may stay behind.
      await removeFile(path)
      return 'interrupted'
    }
  }
}

function refuse(place: Place, end: End): void {
  // Nothing listens for the end of this transfer yet, so the report below is the only one.
  place.download.cancel()
  // Backslashes become slashes so that basename cuts Windows paths on any platform: "C:\a\b.txt"
  // gives "b.txt". A suggestion that leaves no name is reported as "download".
  report(place, basename(place.download.suggestedName.replaceAll('\\', '/')) || 'download', end)
}

const report = ({ id, folder, hooks }: Place, name: string, state: string): void =>
  hooks.download({ id, name, folder: basename(folder), state })

/**
 * A file that is already gone is no error, and other failures are logged. The promise doesn't
 * reject, so the callers can go on to their report.
 */
const removeFile = (file: string): Promise<void> =>
  rm(file, { force: true }).catch((error: unknown) =>
    warn('browser_host_could_not_remove_an_unmarked_download', error),
  )
