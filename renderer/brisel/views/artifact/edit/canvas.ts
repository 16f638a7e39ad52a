/**
 * The page as a person writes in it. Whoever owns the text hears of each change, and tells this when the
 * text came from elsewhere.
 */
import { isRecord, type JsonRecord, textOf } from '../../../../../shared/json'
import type { ViewRecord } from '../../../../../shared/web-page/preview-view'
import { sharedTranslator } from '../../../../lib/i18n'
import { onEvent } from '../../../../lib/page/on-event'
import { pause } from '../../../../lib/pause'
import { changerOf, createStore, type Store } from '../../../../lib/store'
import { pageWork } from '../../../components/artifact/page-work'
import { mergeSource } from '../../../lib/artifacts/merge-source'
import { loadEditorScript } from '../../../lib/artifacts/editor-script'
import {
  BlockGone,
  blockSlice,
  replaceBlock,
  restoreBlock,
  type EditedSource,
} from '../../../lib/artifacts/html-visual-editor-document'
import { parseViewRecord } from '../../../lib/artifacts/view-record'
import { recordChange, survivingChanges, type BlockChange } from './block-changes'
import {
  caretAfter,
  caretIn,
  caretOf,
  closeSheet,
  createSheet,
  isAmidWord,
  isWhole,
  moveKeys,
  tellSheet,
  typedText,
  type Sheet,
} from './sheet'

export type CanvasMode = 'edit' | 'navigate'

/** For a frame of its own: another document, another frame. */
export interface CanvasPage {
  readonly token: string
  readonly content: string
  readonly isShown: boolean
}

export interface CanvasState {
  /** None until the first one is made. */
  readonly pages: readonly CanvasPage[]
  readonly isReady: boolean
  readonly blockCount: number
  readonly mode: CanvasMode
  readonly selected: { readonly id: string; readonly label: string } | null
  readonly changes: readonly BlockChange[]
  readonly error: string
  /** It is being led to where the reader was, in the preview or in here. */
  readonly syncing: 'preview' | 'own' | null
}

export interface CanvasOwner {
  /** As it is now. */
  readonly text: () => string
  readonly onEdit: (text: string) => void
  readonly onSave: (text: string) => void
  /** Puts into a page what lies beside it. */
  readonly withAssets: (html: string) => Promise<string>
  /** Where the person is in the page. Null where that is not known any more. */
  readonly onView: (view: ViewRecord | null) => void
  /** A page was led to where the person was. */
  readonly onLed: (frame: HTMLIFrameElement) => void
}

export interface Canvas {
  readonly state: Store<CanvasState>
  readonly attach: (token: string, frame: HTMLIFrameElement) => () => void
  /** To be called when the owner's text has changed. Where that is news, the page is built anew. */
  readonly follow: () => void
  /** Leads the page to where the preview is. */
  readonly showView: (view: ViewRecord) => void
  readonly setMode: (mode: CanvasMode) => void
  readonly undo: (change: BlockChange) => void
  /** Nothing is left to save. */
  readonly settle: () => void
  readonly finish: () => void
}

const FROM_PAGE = 'brisel-artifact-visual-editor'
const SYNC_WITHIN_MS = 12_000
/** Whoever has neither written nor moved the caret for so long is no longer in the middle of a word, nor about to begin. */
const REST_MS = 900
const LOOK_AGAIN_MS = 100
/** A key or a press that was on its way to the page before this one has arrived by then. */
const LEAVES_AFTER_MS = 1000

const EMPTY: CanvasState = {
  pages: [],
  isReady: false,
  blockCount: 0,
  mode: 'edit',
  selected: null,
  changes: [],
  error: '',
  syncing: null,
}

/** What has to be pressed to come there. */
const wayTo = (view: ViewRecord | null): string => JSON.stringify(view?.inputs ?? [])

export function createCanvas(owner: CanvasOwner): Canvas {
  const state = createStore(EMPTY)
  const set = changerOf(state)
  /** Those that have a frame, in the order in which they came: a frame that is moved begins anew. */
  let sheets: readonly Sheet[] = []
  let shown: Sheet | null = null
  /** The next one, which takes its place once it is ready and nobody is amid a word. */
  let coming: Sheet | null = null
  let builds = 0
  let atWorkAt = 0
  let ownView: ViewRecord | null = null
  let previewView: ViewRecord | null = null
  let syncTimer: ReturnType<typeof setTimeout> | undefined

  const isAtWork = () => Date.now() - atWorkAt < REST_MS || (shown !== null && isAmidWord(shown))

  function publish(fields: Partial<CanvasState> = {}): void {
    const pages = sheets
      .filter(isWhole)
      .map((sheet) => ({ token: sheet.token, content: sheet.content, isShown: sheet === shown }))
    const { selected = null, changes = [], blockCount = null } = shown ?? {}
    const isReady = blockCount !== null
    set({ pages, selected, changes, isReady, blockCount: blockCount ?? 0, ...fields })
  }

  const fail = (error: unknown) => {
    const key = error instanceof BlockGone ? 'htmlEditor.blockGone' : 'htmlEditor.updateFailed'
    set({ error: sharedTranslator('artifacts')(key) })
  }

  function drop(sheet: Sheet | null): void {
    if (!sheet || !sheets.includes(sheet)) return
    sheets = sheets.filter((one) => one !== sheet)
    publish()
  }

  /** The page that is shown goes on as it is. */
  function stay(): void {
    builds += 1
    drop(coming)
    coming = null
  }

  async function make(keepsPlace: boolean): Promise<void> {
    stay()
    const mine = builds
    while (mine === builds && isAtWork()) await pause(LOOK_AGAIN_MS)
    if (mine !== builds) return
    const text = owner.text()
    const token = crypto.randomUUID()
    const script = await loadEditorScript()
    const made = await pageWork('prepareEditableDocument', text, { baseUrl: '', token, script })
    const content = await owner.withAssets(made.content)
    if (mine !== builds) return
    const source = { content: text, elements: made.elements }
    const sheet = createSheet({ token, content, keepsPlace, source })
    sheets = [...sheets, sheet]
    if (!shown || !isWhole(shown)) return show(sheet)
    coming = sheet
    publish()
  }
  const build = (keepsPlace = true): void => void make(keepsPlace).catch(fail)

  /** No page is taken from under the hands of somebody who writes in it. */
  async function offer(next: Sheet): Promise<void> {
    while (next === coming && isAtWork()) await pause(LOOK_AGAIN_MS)
    if (next !== coming || !shown) return
    if (next.keepsPlace && next.way !== wayTo(ownView)) return build()
    const caret = caretIn(shown) && caretAfter(shown, next.source)
    if (!caret) moveKeys(shown, next)
    show(next)
    tellSheet(next, { type: 'go-on', ...caret, view: next.keepsPlace ? ownView : null })
  }

  /** What the page before hears was on its way to it when the next one was shown. */
  function passOn(before: Sheet, { type, ...message }: JsonRecord): void {
    if (!shown) return
    const id = textOf(message['elementId'])
    if (type === 'caret') {
      const caret = caretOf(message)
      const isEcho = JSON.stringify(caret) === JSON.stringify(before.caret)
      before.caret = caret
      if (!isEcho) tellSheet(shown, { type: 'go-on', ...caretAfter(before, shown.source) })
    }
    if (type === 'save') owner.onSave(owner.text())
    if (type !== 'change') return
    const next = replaceBlock(before.source, id, textOf(message['html']))
    const text = typedText(before, next)
    if (text !== null) tellSheet(shown, { type: 'insert', text })
    else handOver(before, next.content)
    before.source = next
  }

  function show(next: Sheet): void {
    const before = shown
    if (before) next.changes = survivingChanges(before.changes, before.source, next.source)
    shown = next
    coming = null
    sheets = sheets.filter((sheet) => sheet === next || (sheet === before && sheet.frame !== null))
    publish({ error: '' })
    setTimeout(() => before !== shown && drop(before), LEAVES_AFTER_MS)
  }

  /** Puts what the person did to the source onto the text that its owner has. */
  const handOver = ({ source }: Sheet, content: string): void =>
    owner.onEdit(mergeSource(source.content, owner.text(), content) ?? content)

  /** Takes over a text that the person has just written. */
  function take(sheet: Sheet, id: string, next: EditedSource): void {
    const label = sheet.selected?.id === id ? sheet.selected.label : ''
    sheet.changes = recordChange(sheet.changes, { id, label }, sheet.source, next)
    handOver(sheet, next.content)
    sheet.source = next
    publish({ error: '' })
  }

  function lead(sheet: Sheet): void {
    const view = sheet.keepsPlace ? (previewView ?? ownView) : null
    sheet.way = wayTo(view)
    if (!view) return arrive(sheet)
    set({ syncing: previewView ? 'preview' : 'own' })
    previewView = null
    tellSheet(sheet, { type: 'view', view })
    clearTimeout(syncTimer)
    syncTimer = setTimeout(() => set({ syncing: null }), SYNC_WITHIN_MS)
  }

  function arrive(sheet: Sheet): void {
    if (sheet === coming) void offer(sheet)
  }

  function hear(sheet: Sheet, { type, ...message }: JsonRecord): void {
    const id = textOf(message['elementId'])
    if (type === 'caret' || type === 'change') atWorkAt = Date.now()
    if (sheet !== shown && sheet !== coming) return passOn(sheet, { type, ...message })
    switch (type) {
      case 'ready':
        sheet.blockCount = Number(message['editableCount']) || 0
        publish()
        tellSheet(sheet, { type: 'mode', mode: state.get().mode })
        return lead(sheet)
      case 'caret':
        sheet.caret = caretOf(message)
        return
      case 'selection':
        sheet.chosen = id ? { id, source: sheet.source } : null
        sheet.selected = id ? { id, label: textOf(message['label']) } : null
        if (!id) sheet.caret = null
        return publish()
      case 'change':
        try {
          take(sheet, id, replaceBlock(sheet.source, id, textOf(message['html'])))
        } catch (error) {
          fail(error)
        }
        return
      case 'cancel':
        if (sheet.chosen?.id === id && sheet.chosen.source.content !== sheet.source.content)
          take(sheet, id, sheet.chosen.source)
        return
      case 'save':
        keepText(sheet)
        return owner.onSave(owner.text())
      case 'view': {
        const view = parseViewRecord(message['view'])
        if (!view || sheet !== shown) return
        ownView = view
        return owner.onView(view)
      }
      case 'view-applied':
        clearTimeout(syncTimer)
        set({ syncing: null })
        if (sheet.frame) owner.onLed(sheet.frame)
        if (message['status'] !== 'mismatch') return arrive(sheet)
        ownView = null
        owner.onView(null)
        build(false)
    }
  }

  /** What is saved is no longer thought better of. */
  const keepText = (sheet: Sheet) => {
    if (sheet.chosen) sheet.chosen = { ...sheet.chosen, source: sheet.source }
  }

  return {
    state,
    attach(token, frame) {
      const sheet = sheets.find((one) => one.token === token)
      if (!sheet) return () => {}
      sheet.frame = frame
      const endPresses = onEvent(frame, 'pointerdown', ({ offsetX: x, offsetY: y }) =>
        tellSheet(sheet, { type: 'press', x, y }),
      )
      const end = onEvent(window, 'message', ({ source, data }: MessageEvent<unknown>) => {
        if (source !== frame.contentWindow || !isRecord(data)) return
        const { source: from, token: named, ...message } = data
        if (from === FROM_PAGE && named === token) hear(sheet, message)
      })
      return () => {
        end()
        endPresses()
        closeSheet(sheet)
        if (sheet === shown) publish()
      }
    },
    follow() {
      const text = owner.text()
      if (text === coming?.source.content) return
      if (shown && isWhole(shown) && text === shown.source.content) stay()
      else build()
    },
    showView(view) {
      previewView = view
    },
    setMode(mode) {
      set({ mode })
      for (const sheet of [shown, coming]) if (sheet) tellSheet(sheet, { type: 'mode', mode })
    },
    undo(change) {
      if (!shown) return
      shown.changes = shown.changes.filter((one) => one !== change)
      publish()
      if (blockSlice(shown.source, change.id) !== change.after) return fail(new BlockGone())
      handOver(shown, restoreBlock(shown.source, change.id, change.before).content)
      atWorkAt = 0
    },
    settle() {
      if (!shown || shown.changes.length === 0) return
      shown.changes = []
      publish()
      keepText(shown)
      tellSheet(shown, { type: 'saved' })
    },
    finish: () => shown && tellSheet(shown, { type: 'finish' }),
  }
}
