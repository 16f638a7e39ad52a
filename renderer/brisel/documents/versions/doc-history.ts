/*
 * Keeps the state behind the version views and makes the requests that change it. Opening an entry
 * puts it in preview, a confirmed restore swaps it for the document, and a notice then offers the
 * way back for a while. Answers can arrive late or out of order, so loading and opening each count
 * their requests and drop outdated answers. Public actions are arrow functions in fields, so
 * components can pass them on as bare callbacks.
 */
import type { DocRecord } from '../../../../shared/documents/document'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { createStore, type Store } from '../../../lib/store'
import {
  fetchDocHistory,
  fetchDocVersion,
  restoreDocVersion,
  type DocVersion,
  type DocVersions,
} from '../api/history-api'
import { neighbourVersion, type VersionDirection } from './changed-blocks'

const RESTORED_NOTICE_MS = 20_000

export interface HistoryState {
  readonly list: DocVersions | 'loading' | 'failed'
  /** The version that is looked at in place of the document. */
  readonly preview: { readonly entry: DocVersion; readonly doc: DocRecord } | null
  readonly confirming: boolean
  readonly restoring: boolean
  /** What was brought back, for as long as it can be undone. */
  readonly restored: { readonly entry: DocVersion; readonly replacedRev: number } | null
}

interface HistoryInputs {
  readonly project: string | null
  readonly id: string
  /** Settles when everything that was typed is part of the current version. */
  readonly saved: () => Promise<void>
  /** Reads the document again. */
  readonly reload: () => Promise<unknown>
  readonly onError: (reason: string) => void
}

const texts = sharedTranslator('docs')

/** The kept versions of one document: looked through, compared, and brought back. */
export class DocHistory {
  readonly state: Store<HistoryState> = createStore<HistoryState>({
    list: 'loading',
    preview: null,
    confirming: false,
    restoring: false,
    restored: null,
  })
  /** Only the answer to the latest question counts. */
  private opening = 0
  private loading = 0
  /**
   * Kept out of the state, as it only stops a second undo while one is running.
   */
  private isUndoing = false
  private hiding: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly inputs: HistoryInputs) {}

  /**
   * Merges only the top level: a preview or a list is replaced whole.
   */
  private show(changed: Partial<HistoryState>): void {
    this.state.set({ ...this.state.get(), ...changed })
  }

  readonly load = async (): Promise<void> => {
    const { project, id } = this.inputs
    const mine = ++this.loading
    // A failure becomes a value of the list, not a reported error, so the menu can show it in
    // place of the entries.
    const list = await fetchDocHistory(project, id).catch(() => 'failed' as const)
    if (mine === this.loading) this.show({ list })
  }

  readonly open = async (entry: DocVersion): Promise<void> => {
    const { project, id } = this.inputs
    const mine = ++this.opening
    try {
      const doc = await fetchDocVersion(project, id, entry.rev)
      // If a second version is opened before the first has arrived, the count has moved from 1 to
      // 2 and the first answer is ignored, whether it succeeded or failed.
      if (mine === this.opening) this.show({ preview: { entry, doc } })
    } catch (error) {
      if (mine === this.opening) this.fail(error, texts('versions.openFailed'))
    }
  }

  /** Back to the document as it is. */
  readonly close = (): void => {
    // Without this, a version still on its way would open after the reader had gone back.
    this.opening += 1
    this.show({ preview: null, confirming: false })
  }

  readonly neighbour = (direction: VersionDirection): DocVersion | undefined => {
    const { list, preview } = this.state.get()
    if (!preview || typeof list === 'string') return undefined
    return neighbourVersion(list.versions, preview.entry.rev, direction)
  }

  readonly step = (direction: VersionDirection): void => {
    const next = this.neighbour(direction)
    if (next) void this.open(next)
  }

  readonly askToRestore = (): void => this.show({ confirming: true })
  readonly cancelRestore = (): void => this.show({ confirming: false })

  readonly restore = async (): Promise<void> => {
    const { preview, restoring } = this.state.get()
    // The flag is set below before anything is awaited, so two quick calls cannot both get
    // through.
    if (!preview || restoring) return
    const { entry } = preview
    this.show({ restoring: true })
    try {
      const replacedRev = await this.bringBack(entry.rev)
      // Both counts move on, since a version requested earlier would reopen the preview, and a
      // list requested earlier would lack this restore. The list then stays at loading until load
      // is called again.
      this.opening += 1
      this.loading += 1
      this.show({ preview: null, list: 'loading' })
      this.showRestored({ entry, replacedRev })
    } catch (error) {
      this.fail(error, texts('versions.restoreFailed'))
    }
    // Reached after success and failure alike. After a failure the preview is still there, so the
    // reader can try again.
    this.show({ restoring: false, confirming: false })
  }

  readonly undo = async (): Promise<void> => {
    const { restored } = this.state.get()
    if (!restored || this.isUndoing) return
    this.isUndoing = true
    // Stops the notice from vanishing while the request runs. If that fails, the notice returns
    // with its full 20 seconds.
    clearTimeout(this.hiding)
    try {
      await this.bringBack(restored.replacedRev)
      this.dismissRestored()
    } catch (error) {
      this.fail(error, texts('versions.undoFailed'))
      this.showRestored({ ...restored })
    }
    this.isUndoing = false
  }

  readonly dismissRestored = (): void => {
    clearTimeout(this.hiding)
    this.show({ restored: null })
  }

  /** The document's own events may be late, or not come at all. */
  private async bringBack(rev: number): Promise<number> {
    // The order counts: typed text must be saved first to be part of the version that is replaced,
    // and reading again makes sense only after the restore. The answer is the revision that was
    // replaced, which is what undo brings back.
    const { project, id, saved, reload } = this.inputs
    await saved()
    const replaced = await restoreDocVersion(project, id, rev)
    await reload()
    return replaced
  }

  private showRestored(restored: HistoryState['restored']): void {
    // Clears the timer of an earlier notice, which would otherwise hide this one too soon.
    clearTimeout(this.hiding)
    this.hiding = setTimeout(this.dismissRestored, RESTORED_NOTICE_MS)
    this.show({ restored })
  }

  private fail(error: unknown, otherwise: string): void {
    this.inputs.onError(messageOf(error, otherwise))
  }
}
