import type { DocRecord } from '../../../../shared/documents/document'
import { applyDocOps } from '../../../../shared/documents/operations/applier'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import type { SavedBatch } from '../api/documents-api'
import { stepsOf, type Batch, type BatchKind } from './batch'
import type { Journal, UnsavedBatch } from './journal'
import { keepSame } from './keep-same'
import { mendSteps } from './mend'

const newBatch = (given: UnsavedBatch & Partial<Batch>): Batch => ({
  kind: 'edit',
  madeIn: null,
  fitted: given.steps,
  settle: () => undefined,
  isUnsure: false,
  failures: 0,
  ...given,
})

/** The document as the server had it last, and what was done to it here since. */
export class LocalCopy {
  /** With every change, saved or not. */
  doc: DocRecord | null = null
  /** The same before the last change from outside. */
  private former: DocRecord | null = null
  base: DocRecord | null = null
  /** What is not saved yet, in its order. */
  queue: readonly Batch[] = []
  /** The first batch is on its way, and cannot be fitted to anything new. */
  isOnWire = false
  /** What stands in text fields and is no change yet, by the field. */
  private readonly typing = new Map<string, UnsavedBatch>()

  constructor(
    private readonly journal: Journal,
    private readonly changed: () => void,
  ) {}

  get first(): Batch | undefined {
    return this.queue[0]
  }

  add(
    ops: readonly DocOp[],
    given: {
      readonly tab: string | null
      readonly kind: BatchKind
      readonly settle: (saved: SavedBatch | null) => void
    },
  ): void {
    if (!this.doc) return
    const changed = applyDocOps(this.doc, ops, given.tab)
    // A field whose block another hand took away gives what was typed in it only now.
    const madeIn = changed ? this.doc : (this.former ?? this.doc)
    const batch = newBatch({ ...given, steps: stepsOf(madeIn, ops, given.tab), madeIn })
    if (changed) {
      this.queue = [...this.queue, batch]
      this.doc = changed
    } else this.change([...this.queue, batch])
    this.keepUnsaved()
    this.changed()
  }

  /** Keeps what is being typed for the next start, should this one end in the middle of a word. */
  noteTyping(field: string, ops: readonly DocOp[], tab: string | null): void {
    if (ops.length > 0 && this.doc)
      this.typing.set(field, { steps: stepsOf(this.doc, ops, tab), tab })
    else if (!this.typing.delete(field)) return
    this.keepUnsaved()
  }

  private keepUnsaved(): void {
    this.journal.keep([...this.queue, ...this.typing.values()])
  }

  /** Changes that an earlier window could not save any more. Answers whether there were any. */
  async takeOver(): Promise<boolean> {
    const unsaved = await this.journal.takeOver()
    if (unsaved.length === 0) return false
    const batches = unsaved.map((batch) => newBatch({ ...batch, isUnsure: true }))
    this.change([...this.queue, ...batches])
    return true
  }

  takeBase(doc: DocRecord): void {
    if (!this.base || doc.rev >= this.base.rev) this.base = keepSame(this.base, doc)
    this.change(this.queue)
  }

  changeFirst(changed: Partial<Batch>): void {
    this.queue = this.queue.map((batch, at) => (at === 0 ? { ...batch, ...changed } : batch))
  }

  /** Lays what is not saved over the document as the server has it. */
  change(queue: readonly Batch[]): void {
    if (!this.base) return
    let document = this.base
    this.queue = queue.map((batch, at) => {
      const mended = mendSteps(batch.steps, document, batch.madeIn ?? document, batch.tab)
      document = mended.document
      return at === 0 && this.isOnWire ? batch : { ...batch, fitted: mended.steps }
    })
    const shown = keepSame(this.doc, document)
    if (shown !== this.doc) this.former = this.doc
    this.doc = shown
    this.keepUnsaved()
    this.changed()
  }
}
