import { deepEqualJson } from '../../../../shared/deep-equal'
import type { DocRecord } from '../../../../shared/documents/document'
import { newDocId } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import type { JsonRecord } from '../../../../shared/json'
import { oneAtATime } from '../../../../shared/queues'
import { createStore, type Store } from '../../../lib/store'
import { ApiError } from '../../api'
import {
  GONE,
  saveFailure,
  type DocAnswer,
  type DocBatch,
  type DocCapabilities,
  type SavedBatch,
} from '../api/documents-api'
import { documentOf } from '../api/aside/read-aside'
import type { StreamHandlers } from '../../api/event-stream'
import { addText } from '../../../lib/merge-text'
import { createAgentSigns, NO_SIGNS, type AgentSigns } from './agent-signs'
import { opsOf, type BatchKind, type Step } from './batch'
import type { Journal } from './journal'
import { LocalCopy } from './local-copy'
import { mendSteps } from './mend'
import { Saver } from './saver'
import { UndoStacks, type UndoDirection } from './undo-stacks'

/** One document, as the server offers it. */
export interface DocTransport {
  readonly fetchDoc: () => Promise<DocAnswer>
  readonly followDoc: (handlers: StreamHandlers, clientId: string) => () => void
  readonly postDocOps: (batch: DocBatch) => Promise<SavedBatch>
  readonly fetchDocVersion: (rev: number) => Promise<DocRecord>
}

export interface DocState extends AgentSigns {
  /** The document with everything that was done to it here, saved or not. */
  readonly doc: DocRecord | null
  readonly status: 'loading' | 'ready' | 'error'
  readonly error: Error | null
  readonly capabilities: DocCapabilities | null
  readonly card: JsonRecord | null
  readonly saving: boolean
  /** Why the last change is not saved. With the code `offline`, it will be. */
  readonly writeError: ApiError | null
}

export type UndoOutcome = 'done' | 'changed' | 'none'

const LOAD_AGAIN_MS = 2000
const QUIET_MS = 400

const FIRST: DocState = {
  doc: null,
  status: 'loading',
  error: null,
  capabilities: null,
  card: null,
  saving: false,
  writeError: null,
  ...NO_SIGNS,
}

/**
 * An open document. Changes show at once, and are sent one batch after the other; whatever the
 * network, the server or another writer does, what was typed here stays in the document.
 */
export class DocSession {
  readonly clientId = newDocId('client_')
  readonly state: Store<DocState> = createStore(FIRST)

  private readonly copy: LocalCopy
  private readonly saver: Saver
  private readonly undoStacks = new UndoStacks()
  private readonly inTurn = oneAtATime()
  private readonly signs = createAgentSigns((signs) => this.show(signs))
  private loading: ReturnType<typeof setTimeout> | undefined
  /** What was written over unseen, and has to come back. */
  private owed: { readonly steps: readonly Step[]; readonly tab: string | null }[] = []
  private paying: ReturnType<typeof setTimeout> | undefined
  private stopFollowing: (() => void) | undefined

  constructor(
    private readonly transport: DocTransport,
    openJournal: (clientId: string) => Journal,
  ) {
    this.copy = new LocalCopy(openJournal(this.clientId), () => {
      this.show({ doc: this.copy.doc, saving: this.saver.isBusy })
    })
    this.saver = new Saver(this.copy, {
      clientId: this.clientId,
      post: transport.postDocOps,
      fetchVersion: transport.fetchDocVersion,
      load: () => this.load(),
      saved: ({ kind }, saved) => this.undoStacks.note(kind, saved),
      // To redo is to try once more.
      gaveUp: ({ fitted }) => this.redoLater(opsOf(fitted)),
      owe: (steps, tab) => this.owe(steps, tab),
      showError: (writeError) => this.show({ writeError }),
      busyChanged: () => this.show({ saving: this.saver.isBusy }),
    })
  }

  open(): void {
    this.stopFollowing ??= this.transport.followDoc(
      {
        onEvent: (event) => this.take(event),
        onReconnect: () => void this.load().then(() => this.saver.retryNow()),
        // Somebody has deleted it, or shares it no more.
        onLost: (goesOn) => !goesOn && void this.load(),
      },
      this.clientId,
    )
    void this.load()
  }

  /** Only what comes in stops. What waits to be saved goes on being sent. */
  close(): void {
    this.stopFollowing?.()
    this.stopFollowing = undefined
    this.signs.stop()
    clearTimeout(this.loading)
  }

  readonly clearWriteError = (): void => this.show({ writeError: null })

  readonly apply = (
    ops: readonly DocOp[],
    tab: string | null = null,
    kind: BatchKind = 'edit',
  ): Promise<SavedBatch | null> => {
    if (ops.length === 0 || !this.copy.doc) return Promise.resolve(null)
    return new Promise((settle) => {
      this.copy.add(ops, { tab, kind, settle })
      void this.saver.send()
    })
  }

  readonly noteTyping = (field: string, ops: readonly DocOp[], tab: string | null): void =>
    this.copy.noteTyping(field, ops, tab)

  readonly undo = (): Promise<UndoOutcome> => this.takeBack('undo')
  readonly redo = (): Promise<UndoOutcome> => this.takeBack('redo')

  /** Settles when everything is saved. */
  readonly idle = (): Promise<void> => this.saver.idle()

  /** Settles when the server has all that was done here, or cannot be reached to have it. */
  readonly saved = (): Promise<void> => (this.saver.isHeldUp ? Promise.resolve() : this.idle())

  /** Reads the document anew, when something else than a change made another one of it. */
  readonly reload = (): Promise<boolean> => this.load()

  isBusy(): boolean {
    return this.saver.isBusy || this.owed.length > 0
  }

  private show(changed: Partial<DocState>): void {
    this.state.set({ ...this.state.get(), ...changed })
  }

  private async takeBack(direction: UndoDirection): Promise<UndoOutcome> {
    if (direction === 'undo' && this.dropUnsent()) return 'done'
    // Each press counts from what the one before has led to.
    return this.inTurn(async () => {
      await this.idle()
      if (!this.copy.base) return 'none'
      const entry = this.undoStacks.take(direction, this.copy.base)
      if (typeof entry === 'string') return entry
      await this.apply(entry.ops, null, direction)
      return 'done'
    })
  }

  /** While nothing can be sent, a change that never left is taken back by forgetting it. */
  private dropUnsent(): boolean {
    const last = this.copy.queue.at(-1)
    if (!this.saver.isHeldUp || !last || last.isUnsure || last.kind !== 'edit') return false
    this.copy.change(this.copy.queue.slice(0, -1))
    this.redoLater(opsOf(last.steps))
    last.settle(null)
    return true
  }

  private redoLater(ops: readonly DocOp[]): void {
    if (this.copy.doc) this.undoStacks.put('redo', { ops, after: this.copy.doc })
  }

  private async load(): Promise<boolean> {
    clearTimeout(this.loading)
    try {
      const { doc, capabilities, card } = await this.transport.fetchDoc()
      const isFirst = this.copy.base === null
      this.copy.takeBase(doc)
      this.show({ capabilities, card, error: null, status: 'ready' })
      if (isFirst && (await this.copy.takeOver())) void this.saver.send()
      return true
    } catch (error) {
      this.show({ error: error instanceof Error ? error : null, status: 'error' })
      const isGone = error instanceof ApiError && error.status === GONE
      if (isGone && this.copy.doc) this.saver.noteGone(error)
      const isOnTheWay = saveFailure(error) !== 'refused'
      if (isOnTheWay && this.stopFollowing) {
        this.loading = setTimeout(() => void this.load(), LOAD_AGAIN_MS)
      }
      return false
    }
  }

  private take(event: JsonRecord): void {
    const { base } = this.copy
    if (event['type'] === 'doc.updated') this.takeUpdate(event)
    else if (event['gap'] === true) void this.load()
    else if (event['type'] === 'doc.published') void this.refreshCard()
    else if (event['type'] === 'doc.ready' && base && Number(event['rev']) > base.rev) {
      void this.load()
    }
  }

  private takeUpdate(event: JsonRecord): void {
    const doc = documentOf(event)
    const isOwn = event['clientId'] === this.clientId
    if (!doc || isOwn || doc.rev <= (this.copy.base?.rev ?? 0)) return
    this.copy.takeBase(doc)
    if (event['by'] === 'agent') this.signs.note(event['touched'])
    if (event['gap'] === true) void this.load()
  }

  private async refreshCard(): Promise<void> {
    const former = this.state.get().card
    const answer = former && (await this.transport.fetchDoc().catch(() => null))
    const card = answer?.card
    const isSame = ['publishedUrl', 'modified'].every((name) => card?.[name] === former?.[name])
    if (card && !isSame) this.show({ card })
  }

  /** Others may be about to bring it back themselves: that is waited for. */
  private owe(steps: readonly Step[], tab: string | null): void {
    if (steps.length === 0) return
    this.owed = [...this.owed, { steps, tab }]
    clearTimeout(this.paying)
    this.paying = setTimeout(() => this.pay(), QUIET_MS)
  }

  private pay(): void {
    for (const { steps, tab } of this.owed.splice(0)) {
      const { doc } = this.copy
      const mended = doc && mendSteps(steps, doc, doc, tab, addText)
      if (!mended || deepEqualJson(mended.document, doc)) continue
      void this.apply(opsOf(mended.steps), tab, 'merge')
    }
  }
}
