import { useEffect, useLayoutEffect, useMemo, useRef, useState, type ReactNode } from 'react'
import { isTextBlock, type DocRecord, type DocTab } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import type { SavedBatch } from '../api/documents-api'
import { listNumbers } from '../blocks/list-numbers'
import { pasteAsBlocks } from '../editing/block-keys'
import type { InsertItem } from '../insert/catalogue'
import { BlockRow, type BlockHandlers } from './BlockRow'
import { chooseInsertItem } from './choose-item'
import { DocTitle } from './DocTitle'
import { DocEditor } from './editor'
import { onTextInput, onTextKeyDown } from './text-keys'
import './body.css'

export interface DocBodyProps {
  readonly doc: DocRecord
  readonly tab: DocTab
  /** Whether the document may be changed now. */
  readonly editable: boolean
  /** Posts operations for this tab. */
  readonly apply: (ops: readonly DocOp[]) => Promise<SavedBatch | null>
  readonly noteTyping?: (blockId: string, ops: readonly DocOp[]) => void
  readonly flash?: ReadonlyMap<string, number>
  readonly changed?: ReadonlySet<string>
  readonly commented?: ReadonlySet<string>
  readonly highlighted?: ReadonlySet<string>
  readonly agentLive?: boolean
  readonly onAddTab?: () => void
  readonly nameTitle?: boolean
  readonly onNamed?: () => void
  readonly children?: ReactNode
}

const NONE: ReadonlySet<string> = new Set()
const NO_FLASH: ReadonlyMap<string, number> = new Map()
/** A press on the insert menu takes the focus off the text first. */
const MENU_GRACE_MS = 120

/** What every text field of the body does, told once for each block. */
function handlersFor(editor: DocEditor): BlockHandlers {
  const pickImages = () => undefined
  const choose = (id: string, item: InsertItem) => chooseInsertItem(editor, id, item, pickImages)
  return {
    editFor: (id) => ({
      ref: editor.fieldRef(id),
      dataBlock: id,
      onCommit: (text) => editor.commitText(id, text),
      onTyping: (text) => editor.noteTyping(id, text),
      onKeyDown: (event, field) => onTextKeyDown(editor, id, event, field, choose),
      onInput: (event, field) => onTextInput(editor, id, event, field),
      onPaste: (_event, text) => {
        const block = editor.textBlockOf(id)
        const ops = block && pasteAsBlocks(block, text, editor.textIn(id).trim() === '')
        if (!ops) return false
        void editor.post(ops)
        return true
      },
      onBlur: () => {
        setTimeout(() => {
          if (editor.slash.get()?.blockId === id) editor.slash.set(null)
        }, MENU_GRACE_MS)
      },
    }),
    addBelow: (id) => editor.addParagraph(id),
  }
}

/** One tab of a document, to be read and written in. */
export function DocBody(props: DocBodyProps) {
  const { doc, tab, editable, apply, noteTyping } = props
  const { flash = NO_FLASH, changed = NONE, commented = NONE, highlighted = NONE } = props
  const t = useTexts('docs')
  const page = useRef<HTMLElement>(null)
  const [editor] = useState(() => new DocEditor())
  const [handlers] = useState(() => handlersFor(editor))
  const composer = useStore(editor.composer)
  useLayoutEffect(() => {
    editor.take({ tab, editable, apply, noteTyping, canAsk: false, canImage: false })
    editor.settleFocus()
  })
  useEffect(() => () => editor.dropOverlays(), [editor])

  const { blocks } = tab
  const numbers = useMemo(() => listNumbers(blocks), [blocks])
  const isOnlyTab = doc.tabs.length === 1
  const title = isOnlyTab ? doc.title : tab.title

  const rename = (text: string): boolean => {
    const name = text.trim()
    if (name === '') return false
    if (name === title) return true
    void apply([
      isOnlyTab
        ? { op: 'rename_doc', title: name }
        : { op: 'rename_tab', tab: tab.id, title: name },
    ])
    return true
  }
  const enterText = () => {
    const first = blocks.find(isTextBlock)
    if (first) editor.focus(first.id, 'start')
    else editor.writeOn()
  }

  return (
    <article ref={page} className="doc-page">
      <DocTitle
        title={title}
        editable={editable}
        onCommit={rename}
        onEnter={enterText}
        updatedAt={doc.updated_at}
        byAgent={blocks.some(({ by }) => by === 'agent')}
        onAddTab={editable && isOnlyTab ? props.onAddTab : undefined}
        nameNow={editable && props.nameTitle}
        onNamed={props.onNamed}
      />
      {blocks.map((block) => (
        <BlockRow
          key={block.id}
          block={block}
          editor={editor}
          handlers={handlers}
          editable={editable}
          number={numbers.get(block.id)}
          lonely={blocks.length === 1}
          agentLive={block.type === 'pending' && props.agentLive === true}
          tab={block.type === 'chart' ? tab : undefined}
          flashing={flash.has(block.id)}
          changed={changed.has(block.id)}
          commented={commented.has(block.id)}
          selected={highlighted.has(block.id) || (composer?.blockIds.includes(block.id) ?? false)}
        />
      ))}
      {editable && (
        <div
          className="doc-empty-area"
          aria-hidden="true"
          onMouseDown={(event) => {
            event.preventDefault()
            editor.writeOn()
          }}
        >
          {blocks.length === 0 && t('block.startWriting')}
        </div>
      )}
      {props.children}
    </article>
  )
}
