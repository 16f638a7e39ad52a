import { opsAlreadyApplied } from '../../../../shared/documents/operations/already-applied'
import { ApiError, refusalStatus } from '../../api'
import { saveFailure, type DocBatch, type SavedBatch } from '../api/documents-api'
import type { DocRecord } from '../../../../shared/documents/document'
import { opsOf, type Batch, type Step } from './batch'
import { findSaved } from './find-saved'
import type { LocalCopy } from './local-copy'
import { owedAfter } from './owed'

const RETRY_DELAYS_MS = [1000, 2000, 4000, 8000]
/** Whoever refuses a change that was fitted anew, or fails over it so often, will not take it. */
const MOST_FAILURES = { refused: 5, unclear: 6 }
/** No other form of the same change would be taken either. */
const FINAL_REFUSALS: readonly number[] = [403, 413]

interface SaverLinks {
  readonly clientId: string
  readonly post: (batch: DocBatch) => Promise<SavedBatch>
  readonly fetchVersion: (rev: number) => Promise<DocRecord>
  /** Fetches the document anew. Answers whether that went well. */
  readonly load: () => Promise<boolean>
  readonly saved: (batch: Batch, saved: SavedBatch) => void
  readonly gaveUp: (batch: Batch) => void
  readonly owe: (steps: readonly Step[], tab: string | null) => void
  readonly showError: (error: ApiError | null) => void
  readonly busyChanged: () => void
}

const notSaved = (error?: unknown): ApiError =>
  new ApiError('not saved yet', { status: refusalStatus(error), code: 'offline' })

/** Sends the changes of a copy one after the other, until each is saved or refused for good. */
export class Saver {
  private isSending = false
  private retry: ReturnType<typeof setTimeout> | undefined
  private isGone = false
  private failuresInARow = 0
  private waitingForIdle: (() => void)[] = []

  constructor(
    private readonly copy: LocalCopy,
    private readonly links: SaverLinks,
  ) {}

  get isBusy(): boolean {
    return this.isSending || this.copy.queue.length > 0
  }

  /** Nothing can be sent at the moment. */
  get isHeldUp(): boolean {
    return this.isGone || this.retry !== undefined
  }

  idle(): Promise<void> {
    if (!this.isBusy) return Promise.resolve()
    return new Promise((resolve) => this.waitingForIdle.push(resolve))
  }

  async send(): Promise<void> {
    if (this.isSending || this.isHeldUp || this.copy.queue.length === 0) return
    this.isSending = true
    await this.sendFirst()
    this.isSending = false
    this.links.busyChanged()
    if (this.copy.queue.length > 0) void this.send()
    else for (const resolve of this.waitingForIdle.splice(0)) resolve()
  }

  /** Somebody has deleted the document. What was written stays here, to be taken elsewhere. */
  noteGone(error: ApiError): void {
    this.isGone = this.isBusy
    this.links.showError(error)
  }

  retryNow(): void {
    if (!this.isHeldUp) return
    clearTimeout(this.retry)
    this.retry = undefined
    this.isGone = false
    void this.send()
  }

  private async sendFirst(): Promise<void> {
    if (this.copy.first?.isUnsure && !(await this.makeSure(this.copy.first))) return
    const batch = this.copy.first
    if (!batch) return
    const { fitted: steps, tab } = batch
    if (steps.length === 0) {
      this.drop(null)
      return
    }
    const sent = { steps, onto: this.copy.base }
    this.copy.isOnWire = true
    const result = await this.links
      .post({ ops: opsOf(steps), tab, clientId: this.links.clientId })
      .then(
        (saved) => ({ saved }),
        (error: unknown) => ({ error }),
      )
    this.copy.isOnWire = false
    if ('saved' in result) this.succeed(batch, result.saved)
    else await this.fail({ ...batch, sent }, result.error)
  }

  /** Answers whether a batch still has to be sent that went out before, without an answer. */
  private async makeSure(batch: Batch): Promise<boolean> {
    const isLoaded = await this.links.load()
    const { base } = this.copy
    if (!isLoaded || !base) {
      this.retryLater()
      return false
    }
    const { isSaved, owed } = await findSaved(batch, base, this.links.fetchVersion)
    if (!isSaved) {
      this.copy.changeFirst({ isUnsure: false })
      return true
    }
    this.drop(null)
    this.links.owe(owed, batch.tab)
    this.forgetFailures()
    return false
  }

  private drop(saved: SavedBatch | null): void {
    const [batch, ...rest] = this.copy.queue
    this.copy.change(rest)
    batch?.settle(saved)
  }

  private forgetFailures(): void {
    this.failuresInARow = 0
    this.links.showError(null)
  }

  private succeed(batch: Batch, saved: SavedBatch): void {
    const { fitted: steps, tab } = batch
    this.copy.queue = this.copy.queue.slice(1)
    this.copy.takeBase(saved.doc)
    this.links.owe(owedAfter({ steps, tab }, saved), tab)
    this.links.saved(batch, saved)
    this.forgetFailures()
    batch.settle(saved)
  }

  private async fail(batch: Batch, error: unknown): Promise<void> {
    const { sent } = batch
    const failure = saveFailure(error)
    if (failure === 'unreachable') {
      this.copy.changeFirst({ isUnsure: true, sent })
      this.retryLater(error)
      return
    }
    const failures = batch.failures + 1
    if (FINAL_REFUSALS.includes(refusalStatus(error)) || failures > MOST_FAILURES[failure]) {
      await this.giveUp(batch, error)
      return
    }
    this.copy.changeFirst({ failures, isUnsure: failure === 'unclear', sent })
    // Fitted to the document as it is now, a refused change may be taken at once.
    const isFitted = failure === 'refused' && (await this.links.load())
    if (!isFitted || failures > 1) this.retryLater(error)
  }

  /** The document shows again what is saved. */
  private async giveUp(batch: Batch, error: unknown): Promise<void> {
    this.drop(null)
    await this.links.load()
    const { base } = this.copy
    if (base && opsAlreadyApplied(base, opsOf(batch.fitted), batch.tab)) return
    this.links.gaveUp(batch)
    this.links.showError(error instanceof ApiError ? error : notSaved())
  }

  private retryLater(error?: unknown): void {
    if (this.isGone) return
    const delay = RETRY_DELAYS_MS[this.failuresInARow] ?? RETRY_DELAYS_MS.at(-1)
    this.failuresInARow += 1
    this.links.showError(notSaved(error))
    this.retry = setTimeout(() => this.retryNow(), delay)
  }
}
