import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { isTextBlock } from '../../../../shared/documents/document'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { cx } from '../../../ui'
import { listNumbers } from '../blocks/list-numbers'
import { BlockRow } from './BlockRow'
import { carriesImages, commentClickCapture, dropImages } from './page-events'
import { BodyOverlays } from './BodyOverlays'
import type { DocBodyProps } from './body-props'
import { SpanMode } from '../span/span-mode'
import { DocTitle } from './DocTitle'
import { DocEditor } from './editor'
import { handlersFor } from './handlers'
import './body.css'

const NONE: ReadonlySet<string> = new Set()
const NO_FLASH: ReadonlyMap<string, number> = new Map()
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
    const canAsk = props.onAskAgent !== undefined
    editor.take({ tab, editable, apply, noteTyping, canAsk, uploadImage: props.onUploadImage })
    editor.settleFocus()
  })
  useEffect(() => {
    if (!editable || !page.current) return undefined
    return new SpanMode(page.current, editor).listen()
  }, [editor, editable])
  useEffect(() => () => editor.dropOverlays(), [editor])

  const { commenting = false } = props
  const isCommenting = commenting && props.onComment !== undefined
  useEffect(() => {
    if (!commenting) return
    const focused = document.activeElement
    if (focused instanceof HTMLElement && page.current?.contains(focused)) focused.blur()
    editor.flushAll()
    editor.dropOverlays()
    if (editor.composer.get()?.mode !== 'comment') editor.composer.set(null)
  }, [commenting, editor])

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
    // Pictures are dropped on it, and comments begin anywhere in it; the keyboard has ways of its own.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <article
      ref={page}
      className={cx('doc-page', isCommenting && 'is-commenting')}
      onClickCapture={
        isCommenting ? (event) => commentClickCapture(editor, page.current, event) : undefined
      }
      onDragOver={(event) => {
        if (editor.can.canImage && carriesImages(event.dataTransfer)) event.preventDefault()
      }}
      onDrop={(event) => dropImages(editor, event)}
    >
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
      <BodyOverlays {...props} editor={editor} page={page} onPick={handlers.choose} />
    </article>
  )
}
