import type { DocBlock, DocTab, DocText } from '../../../../shared/documents/document'
import { isTextBlock } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { createStore, type Store } from '../../../lib/store'
import type { SavedBatch } from '../api/documents-api'
import { pasteAsBlocks } from '../editing/block-keys'
import type { CaretPlace, EditResult } from '../editing/edit-result'
import { turnIntoSet, type TextKind } from '../editing/turn-into'
import type { ComposerTarget } from '../floating/composer-target'
import type { ToolbarState } from '../floating/selection'
import type { SlashState } from '../insert/slash'
import { drawnBlock } from '../near/show-block'
import type { DocEditableHandle } from '../text/DocEditable'
import { pasteLong } from '../paste/long-paste'
import type { RowStore } from './rows'
import { IMAGE_TYPES, insertDocImages, type ImagePlace } from './insert-images'

export interface EditorInputs {
  readonly tab: DocTab
  readonly editable: boolean
  readonly canAsk: boolean
  /** Without it, the document takes no pictures. */
  readonly uploadImage?: (file: File) => Promise<string | null>
  readonly apply: (ops: readonly DocOp[]) => Promise<SavedBatch | null>
  readonly noteTyping?: (blockId: string, ops: readonly DocOp[]) => void
}

const NOTHING: EditorInputs = {
  tab: { id: '', title: '', blocks: [] },
  editable: false,
  canAsk: false,
  apply: () => Promise.resolve(null),
}

interface FocusRequest {
  readonly id: string
  readonly where: CaretPlace
  readonly after?: (field: DocEditableHandle) => void
}

/**
 * What the blocks of an open tab share: their text fields, what floats over them, and the way by
 * which every change leaves. It outlives each drawing, so that a key redraws nothing but its block.
 */
export class DocEditor {
  readonly slash: Store<SlashState | null> = createStore<SlashState | null>(null)
  readonly toolbar: Store<ToolbarState | null> = createStore<ToolbarState | null>(null)
  readonly composer: Store<ComposerTarget | null> = createStore<ComposerTarget | null>(null)
  /** The block whose menu is open. */
  readonly menuOf: Store<string | null> = createStore<string | null>(null)
  private inputs = NOTHING
  private readonly fields = new Map<string, DocEditableHandle>()
  private readonly fieldRefs = new Map<string, (field: DocEditableHandle | null) => void>()
  private focusRequest: FocusRequest | null = null
  /** Takes changes that are only noted. */
  private noted: DocOp[] | null = null

  constructor(readonly rows: RowStore) {}

  take(inputs: EditorInputs): void {
    this.inputs = inputs
  }

  get blocks(): readonly DocBlock[] {
    return this.inputs.tab.blocks
  }

  get can(): { readonly canAsk: boolean; readonly canImage: boolean } {
    const { editable, canAsk, uploadImage } = this.inputs
    return { canAsk, canImage: editable && uploadImage !== undefined }
  }

  blockOf(id: string): DocBlock | undefined {
    return this.blocks.find((block) => block.id === id)
  }

  textBlockOf(id: string): DocText | undefined {
    const block = this.blockOf(id)
    return isTextBlock(block) ? block : undefined
  }

  field(id: string): DocEditableHandle | undefined {
    return this.fields.get(id)
  }

  idOf(field: DocEditableHandle): string | undefined {
    return field.el?.dataset['block']
  }

  /** The same function for a block at each drawing. */
  fieldRef(id: string): (field: DocEditableHandle | null) => void {
    const known = this.fieldRefs.get(id)
    if (known) return known
    const take = (field: DocEditableHandle | null) => {
      if (field) this.fields.set(id, field)
      else {
        this.fields.delete(id)
        this.fieldRefs.delete(id)
      }
    }
    this.fieldRefs.set(id, take)
    return take
  }

  readonly post = (ops: readonly DocOp[]): Promise<SavedBatch | null> => {
    if (!this.noted) return this.inputs.apply(ops)
    this.noted.push(...ops)
    return Promise.resolve(null)
  }

  /** For the fields beside the texts: cells, titles, captions. */
  readonly noteField = (field: string, handOver: (() => unknown) | null): void => {
    const ops: DocOp[] = []
    this.noted = ops
    handOver?.()
    this.noted = null
    this.inputs.noteTyping?.(field, ops)
  }

  /** What a person sees in a block, whether it is a change yet or not. */
  textIn(id: string): string {
    return this.field(id)?.read() ?? this.textBlockOf(id)?.text ?? ''
  }

  readonly commitText = (id: string, text: string): void =>
    void this.post([{ op: 'update', id, set: { text } }])

  /** @param set what stands in a field of the block and is no change yet; null once it is */
  readonly noteTyping = (id: string, set: { text: string } | { code: string } | null): void => {
    const ops = set === null ? [] : [{ op: 'update', id, set } as const]
    this.inputs.noteTyping?.(id, ops)
  }

  edit({ ops, write, focus }: EditResult): void {
    if (write) this.field(write.id)?.set(write.text)
    const deleted = ops.flatMap((op) => (op.op === 'delete' ? op.target : []))
    for (const id of deleted) this.field(id)?.discard()
    void this.post(ops)
    if (focus) this.focus(focus.id, focus.where)
  }

  turnInto(id: string, kind: TextKind, text: string): void {
    const block = this.textBlockOf(id)
    if (block) void this.post([{ op: 'update', id, set: turnIntoSet(block, kind, text) }])
  }

  /** Puts the caret into a block, which may have to be drawn first. */
  focus(id: string, where: CaretPlace = 'end', after?: FocusRequest['after']): void {
    this.focusRequest = { id, where, after }
    queueMicrotask(() => this.settleFocus())
  }

  /** Called after each drawing. */
  settleFocus(): void {
    const request = this.focusRequest
    const field = request && this.field(request.id)
    if (!field) {
      // Its part of the page may rest. Once it is drawn, this is called again.
      if (request) queueMicrotask(() => drawnBlock(request.id))
      return
    }
    this.focusRequest = null
    field.focus(request.where)
    request.after?.(field)
  }

  /** An empty paragraph below a block, or at the end. */
  addParagraph(after: string | null, whenFocused?: FocusRequest['after']): void {
    const block = createBlock('paragraph')
    const position = after ? { after } : 'end'
    void this.post([{ op: 'insert', position, blocks: [block] }])
    this.focus(block.id, 'start', whenFocused)
  }

  /** The text above or below a block. Tables and pictures between are passed. */
  textBeside(id: string, way: 'up' | 'down'): DocText | undefined {
    const at = this.blocks.findIndex((block) => block.id === id)
    return way === 'up'
      ? this.blocks.slice(0, at).findLast(isTextBlock)
      : this.blocks.slice(at + 1).find(isTextBlock)
  }

  /** The caret goes on there. */
  goOn(id: string, way: 'up' | 'down'): boolean {
    const next = this.textBeside(id, way)
    if (next) this.focus(next.id, way === 'up' ? 'end' : 'start')
    return next !== undefined
  }

  /** The same, where no text need follow: below, there can be a new one. */
  readonly leave = (id: string, way: 'up' | 'down'): void => {
    if (!this.goOn(id, way) && way === 'down') this.addParagraph(id)
  }

  /** Where one goes on writing: in the empty paragraph at the end, or in a new one. */
  readonly writeOn = (): void => {
    const last = this.blocks.at(-1)
    const isEmpty = last?.type === 'paragraph' && this.textIn(last.id) === ''
    if (isEmpty) this.focus(last.id, 'start')
    else this.addParagraph(null)
  }

  /** Several lines become blocks. Answers whether they did. */
  pasteBlocks(id: string, markdown: string): boolean {
    // What was typed before is a change of its own, or an undo would take it back in place of the paste.
    this.field(id)?.flush()
    const block = this.textBlockOf(id)
    const text = this.textIn(id)
    const isEmpty = text.trim() === ''
    const long = block && pasteLong(block, markdown, isEmpty)
    if (long) {
      this.edit(long)
      return true
    }
    const ops = block && pasteAsBlocks(block, markdown, isEmpty)
    if (!ops) return false
    const former = this.blocks
    void this.post(ops).then((saved) => {
      const tab = saved?.doc.tabs.find((one) => one.id === this.inputs.tab.id)
      const { activeElement } = document
      const isGone = activeElement === document.body
      const isUnchanged = activeElement === this.field(id)?.el && this.textIn(id) === text
      // Whoever went on elsewhere meanwhile stays there.
      if (tab && (isGone || isUnchanged)) this.focusPasted(former, tab.blocks)
    })
    return true
  }

  /** One goes on writing behind what was pasted. */
  private focusPasted(former: readonly DocBlock[], now: readonly DocBlock[]): void {
    const known = new Set(former.map(({ id }) => id))
    const last = now.findLast(({ id }) => !known.has(id))
    if (isTextBlock(last)) this.focus(last.id, 'end')
    else if (last) this.leave(last.id, 'down')
  }

  insertImages(files: Iterable<File>, place: ImagePlace): void {
    const { uploadImage } = this.inputs
    if (uploadImage && this.can.canImage) void insertDocImages(this, files, uploadImage, place)
  }

  /** Lets the person choose pictures for a line. Its text stays until there are any. */
  pickImages(id: string): void {
    const picker = document.createElement('input')
    picker.type = 'file'
    picker.accept = IMAGE_TYPES.join()
    picker.multiple = true
    picker.addEventListener('change', () =>
      this.insertImages(picker.files ?? [], { blockId: id, forLine: true }),
    )
    picker.click()
  }

  /** Makes changes of everything that still stands in a field alone. */
  flushAll(): void {
    for (const field of this.fields.values()) field.flush()
  }

  dropOverlays(): void {
    this.slash.set(null)
    this.menuOf.set(null)
    if (this.toolbar.get()?.mode !== 'link') this.toolbar.set(null)
  }
}
