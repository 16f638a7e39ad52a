/*
 * Draws what floats over a document page: the slash and block menus while it is editable, and
 * either the selection toolbar or the composer. They work through the editor's stores: the toolbar
 * turns its selection into a composer target and clears itself, and a Composer is then mounted for
 * that target. Submitting passes the text to onComment or onAskAgent. Scrolling drops the menus
 * and the toolbar but leaves the composer open.
 */
import { useEffect, useRef, type RefObject } from 'react'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { useStore } from '../../../lib/store'
import { AskComposer } from '../floating/AskComposer'
import { BlockMenu } from '../floating/BlockMenu'
import type { ComposerTarget } from '../floating/composer-target'
import { SelectionToolbar, useSelectionToolbar } from '../floating/SelectionToolbar'
import { SlashMenu } from '../floating/SlashMenu'
import type { InsertItem } from '../insert/catalogue'
import type { DocBodyProps } from './body-props'
import type { DocEditor } from './editor'

interface BodyOverlaysProps extends DocBodyProps {
  readonly editor: DocEditor
  readonly page: RefObject<HTMLElement | null>
  readonly onPick: (blockId: string, item: InsertItem) => void
}

/** Putting the caret somewhere can scroll the page: that closes nothing. */
const SCROLL_GRACE_MS = 300

function useCloseOnScroll(editor: DocEditor, page: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    let openedAt = 0
    // With a toolbar set at 1000, a scroll at 1300 is still ignored and one at 1301 closes it.
    const note = () => {
      openedAt = Date.now()
    }
    const close = () => {
      if (Date.now() - openedAt > SCROLL_GRACE_MS) editor.dropOverlays()
    }
    // Without such an ancestor there is nothing to listen to, and an empty function takes the
    // listener's place in the list.
    const view = page.current?.closest<HTMLElement>('.doc-scroll')
    return endAll([
      editor.slash.subscribe(note),
      editor.toolbar.subscribe(note),
      view ? onEvent(view, 'scroll', close, { passive: true }) : () => undefined,
    ])
  }, [editor, page])
}

function Composer({ editor, target, ...props }: BodyOverlaysProps & { target: ComposerTarget }) {
  // A ref changes at once, so a second submit is refused even before the next drawing.
  const isSending = useRef(false)
  const { blockIds, quote, mode } = target
  const close = () => {
    // A send can finish after another composer was opened: only the target that this one was drawn
    // for is cleared.
    if (editor.composer.get() === target) editor.composer.set(null)
  }
  const comment = async (text: string) => {
    if (text === '' || isSending.current || !props.onComment) return false
    isSending.current = true
    const isSent = await props
      .onComment({ tab: props.tab.id, blockIds, quote, text })
      .catch(() => false)
    isSending.current = false
    // A refused or failed comment leaves the target in the store, so the composer stays open.
    if (!isSent) return false
    close()
    editor.toolbar.set(null)
    return true
  }
  const submit = async (typed: string) => {
    const request = typed.trim()
    if (mode === 'comment') return comment(request)
    // A request to the agent closes the composer before any answer, unlike a comment. An empty one
    // just closes it and counts as done, whereas an empty comment returns false and closes
    // nothing.
    close()
    editor.toolbar.set(null)
    if (request === '' || !props.onAskAgent) return true
    return props.onAskAgent({ blockIds, quote, request, tabId: props.tab.id, mode })
  }
  return <AskComposer target={target} onSubmit={submit} onCancel={close} />
}

function Toolbar({ editor, editable, ...props }: BodyOverlaysProps) {
  const toolbar = useStore(editor.toolbar)
  const compose = (mode: 'edit' | 'comment') => {
    if (!toolbar) return
    const { rect, blockIds, quote } = toolbar
    editor.composer.set({ mode, rect, blockIds, quote })
    editor.toolbar.set(null)
  }
  if (!toolbar) return null
  return (
    <SelectionToolbar
      toolbar={toolbar}
      canFormat={editable && toolbar.editable !== null}
      canAsk={props.onAskAgent !== undefined}
      onLinkMode={() => editor.toolbar.set({ ...toolbar, mode: 'link' })}
      onClose={() => editor.toolbar.set(null)}
      onAsk={() => compose('edit')}
      onComment={props.onComment && (() => compose('comment'))}
    />
  )
}

/** Everything that floats over the page of a document. Typing draws none of it anew. */
export function BodyOverlays(props: BodyOverlaysProps) {
  const { editor, page, commenting = false, onComment, onAskAgent } = props
  const target = useStore(editor.composer)
  useSelectionToolbar(page, editor.toolbar, props.onSelectionChange)
  useCloseOnScroll(editor, page)
  // Modes other than 'comment' go to the agent. If the handler for a mode is not given, its target
  // is not shown and the toolbar may stand instead.
  const handler = target?.mode === 'comment' ? onComment : onAskAgent
  const shown = target && handler ? target : null
  return (
    <>
      {props.editable && <SlashMenu editor={editor} onPick={props.onPick} />}
      {props.editable && <BlockMenu editor={editor} />}
      {!shown && !commenting && <Toolbar {...props} />}
      {shown && (
        <Composer key={`${shown.mode} ${shown.blockIds.join(' ')}`} {...props} target={shown} />
      )}
    </>
  )
}
