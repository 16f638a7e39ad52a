/*
 * Draws one tab of a document as a page and ties it to a DocEditor that lives as long as the
 * component. After each drawing the current props are handed to the editor and its rows, and
 * changes made on the page leave through the editor's post, which calls apply. Clicks, drops and
 * keys on the page go to helpers that act on the same editor.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { isTextBlock } from '../../../../shared/documents/document'
import { endAll } from '../../../lib/end-all'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { cx } from '../../../ui'
import { BlockList } from './BlockList'
import { carriesImages, commentClickCapture, dropImages, leaveLine } from './page-events'
import { BodyOverlays } from './BodyOverlays'
import type { DocBodyProps } from './body-props'
import { drawSelectionEnds } from '../near/selection-ends'
import { takeDraggedWords } from '../span/dragged-words'
import { SpanMode } from '../span/span-mode'
import { TypingNotesContext } from '../text/typing-notes'
import { tabTitle } from '../tabs/tab-title'
import { DocTitle } from './DocTitle'
import { DocEditor } from './editor'
import { handlersFor } from './handlers'
import { RowStore, rowsOf } from './rows'
import { watchWay } from './tab-key'
import { pressUnnamedKeys } from './unnamed-keys'
import './body.css'

const NONE: readonly string[] = []

/** One tab of a document, to be read and written in. */
export function DocBody(props: DocBodyProps) {
  const { doc, tab, editable, apply, noteTyping } = props
  const t = useTexts('docs')
  const page = useRef<HTMLElement>(null)
  // Built once, from the first props, so that rows exist at the first drawing. Later props reach
  // it only through the layout effect below.
  const [editor] = useState(() => new DocEditor(new RowStore(rowsOf(props, NONE).rows)))
  const [handlers] = useState(() => handlersFor(editor))
  // The blocks that an open composer is about. NONE is one shared array, so having no composer
  // gives the same value at each drawing.
  const asked = useStore(editor.composer)?.blockIds ?? NONE
  // It has no dependency list on purpose: it runs after every drawing and before the browser
  // paints, so event handlers do not meet an outdated tab or apply function.
  useLayoutEffect(() => {
    const canAsk = props.onAskAgent !== undefined
    editor.take({ tab, editable, apply, noteTyping, canAsk, uploadImage: props.onUploadImage })
    editor.rows.show(props, asked)
  })
  useEffect(() => (page.current ? drawSelectionEnds(page.current) : undefined), [])
  // These listeners exist only while the page is editable, and are ended together when that
  // changes or the page goes away.
  useEffect(() => {
    if (!editable || !page.current) return undefined
    return endAll([
      watchWay(),
      pressUnnamedKeys(page.current),
      new SpanMode(page.current, editor).listen(),
      takeDraggedWords(page.current),
    ])
  }, [editor, editable])
  useEffect(() => () => editor.dropOverlays(), [editor])

  const { commenting = false } = props
  const isCommenting = commenting && props.onComment !== undefined
  // On entering comment mode, the field in use is left and text that stands only in fields is made
  // into changes. An open composer survives only if it is for a comment.
  useEffect(() => {
    if (!commenting) return
    const focused = document.activeElement
    if (focused instanceof HTMLElement && page.current?.contains(focused)) focused.blur()
    editor.flushAll()
    editor.dropOverlays()
    if (editor.composer.get()?.mode !== 'comment') editor.composer.set(null)
  }, [commenting, editor])

  const { blocks } = tab
  const byAgent = useMemo(() => blocks.some(({ by }) => by === 'agent'), [blocks])
  const isOnlyTab = doc.tabs.length === 1
  // A lone tab goes by the document's title, and renaming it renames the document. From two tabs
  // on, both concern the tab.
  const title = isOnlyTab ? doc.title : tabTitle(tab)

  // False refuses a blank name. A name equal to the title after trimming is accepted without
  // posting: " Plan " over "Plan" changes nothing.
  const rename = (text: string): boolean => {
    const name = text.trim()
    if (name === '') return false
    if (name === title) return true
    void editor.post([
      isOnlyTab
        ? { op: 'rename_doc', title: name }
        : { op: 'rename_tab', tab: tab.id, title: name },
    ])
    return true
  }
  const enterText = () => {
    // Tables and pictures at the top are passed over. Without any text block, writeOn finds or
    // adds a paragraph at the end.
    const first = blocks.find(isTextBlock)
    if (first) editor.focus(first.id, 'start')
    else editor.writeOn()
  }

  return (
    // Pictures are dropped on it, and comments begin anywhere in it; the keyboard has ways of its own.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <article
      ref={page}
      className={cx('doc-page', isCommenting && 'is-commenting')}
      onClickCapture={
        isCommenting ? (event) => commentClickCapture(editor, page.current, event) : undefined
      }
      onDragOver={(event) => {
        // Browsers allow a drop only where dragover was prevented.
        if (editor.can.canImage && carriesImages(event.dataTransfer)) event.preventDefault()
      }}
      onDrop={(event) => dropImages(editor, event)}
      onKeyDown={(event) => leaveLine(editor, event)}
    >
      <TypingNotesContext value={editor.noteField}>
        <DocTitle
          title={title}
          editable={editable}
          onCommit={rename}
          onEnter={enterText}
          updatedAt={doc.updated_at}
          byAgent={byAgent}
          onAddTab={editable && isOnlyTab ? props.onAddTab : undefined}
          nameNow={editable && props.nameTitle}
          onNamed={props.onNamed}
        />
        <div className="doc-blocks">
          <BlockList editor={editor} handlers={handlers} />
        </div>
      </TypingNotesContext>
      {editable && (
        <div
          className="doc-empty-area"
          aria-hidden="true"
          onMouseDown={(event) => {
            // Otherwise the browser's own handling of the press would move the focus, while
            // writeOn is placing the caret.
            event.preventDefault()
            editor.writeOn()
          }}
        >
          {blocks.length === 0 && t('block.startWriting')}
        </div>
      )}
      <BodyOverlays {...props} editor={editor} page={page} onPick={handlers.choose} />
    </article>
  )
}
