/*
 * Follows the selection in a document page and shows a toolbar above it for marks, a link, a
 * comment or a request. The hook reads the selection into a store, and the components draw from
 * that state, including the range saved in it. Since a button or the link field can take the focus
 * away from the text, the saved range has to be restored before a format or link is applied. In
 * link mode the buttons give way to an address field.
 */
import {
  useEffect,
  useEffectEvent,
  useRef,
  useState,
  type KeyboardEvent,
  type RefObject,
} from 'react'
import { Bold, Italic, Strikethrough } from 'lucide-react'
import { endAll } from '../../../lib/end-all'
import { useTexts } from '../../../lib/i18n'
import { onEvent } from '../../../lib/page/on-event'
import type { Store } from '../../../lib/store'
import { Button, Icon, IconButton, isComposing, type IconProps } from '../../../ui'
import type { DocSelection } from '../../lib/artifacts/doc-request'
import { applyInlineFormat, tellInput, wrapSelection } from '../text/format'
import { FloatingPanel } from './FloatingPanel'
import {
  readBlockSelection,
  restoreSelection,
  toolbarFor,
  useBorrowedFocus,
  type ToolbarState,
} from './selection'
import './floating.css'

/**
 * The keys are only words for the tooltip. The presses themselves are matched in formatForKey, so
 * a changed shortcut has to be changed in both places.
 */
const FORMAT_MARKS = [
  { format: 'bold', keys: '⌘B', icon: Bold },
  { format: 'italic', keys: '⌘I', icon: Italic },
  { format: 'strike', keys: '⌘⇧X', icon: Strikethrough },
  { format: 'code', keys: '⌘E', icon: 'code' },
] as const satisfies readonly { format: string; keys: string; icon: IconProps['of'] }[]

/** Keeps the toolbar's state with what is selected in the page, read once a frame. */
export function useSelectionToolbar(
  page: RefObject<HTMLElement | null>,
  toolbar: Store<ToolbarState | null>,
  onSelectionChange?: (selection: DocSelection | null) => void,
): void {
  // Calls the newest callback without being a dependency, so a new function from the caller does
  // not set up the listeners again.
  const report = useEffectEvent((selection: DocSelection | null) => onSelectionChange?.(selection))
  useEffect(() => {
    let frame = 0
    const read = () => {
      const selection = getSelection()
      if (!selection || selection.rangeCount === 0 || selection.isCollapsed || !page.current) {
        // The link's own field takes the focus, and with it the selection.
        if (toolbar.get()?.mode !== 'link') toolbar.set(null)
        // Only a caret within the page clears the reported selection. One that moves to a field
        // elsewhere leaves the last report standing.
        if (selection?.rangeCount && page.current?.contains(selection.anchorNode)) report(null)
        return
      }
      const found = readBlockSelection(page.current, selection)
      // A selection that reaches out of the page or touches no block changes neither the toolbar
      // nor the report.
      if (!found) return
      toolbar.set(toolbarFor(found))
      report({ blockIds: found.blockIds, quote: found.quote })
    }
    const plan = () => {
      // Dragging fires many selection changes; each replaces the planned read, so one per frame is
      // left.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(read)
    }
    // Whoever turns to a menu elsewhere keeps their selection, but the toolbar would lie over it.
    const leave = ({ target }: FocusEvent) => {
      // Any floating panel counts as here, not just this toolbar, so moving into the link field
      // does not close it.
      const isHere = target instanceof Element && target.closest('.doc-floating') !== null
      if (!isHere && !page.current?.contains(target as Node)) toolbar.set(null)
    }
    return endAll([
      onEvent(document, 'selectionchange', plan),
      onEvent(document, 'focusin', leave),
      () => cancelAnimationFrame(frame),
    ])
  }, [page, toolbar])
}

interface SelectionToolbarProps {
  readonly toolbar: ToolbarState
  readonly canFormat: boolean
  readonly canAsk: boolean
  /**
   * The toolbar does not switch by itself: it reads toolbar.mode, which the caller has to set to
   * link.
   */
  readonly onLinkMode: () => void
  readonly onClose: () => void
  readonly onAsk: () => void
  readonly onComment?: () => void
}

const SCHEME = /^(https?:|mailto:)/i

/** An address as a person writes one: mostly without its beginning. */
export function linkAddress(typed: string): string {
  const address = typed.trim()
  // Any beginning other than these counts as part of a bare address and gets https in front. An
  // empty string would too, which is why applyLink turns it away first.
  if (!SCHEME.test(address)) return `https://${address}`
  // Makes up for missing slashes: “http:x” and “http:/x” both end up with two. Addresses that have
  // them, and mailto, stay as they are.
  return address.replace(/^(https?:)(?!\/\/)\/*/i, '$1//')
}

function applyLink(toolbar: ToolbarState, typed: string): void {
  const { editable } = toolbar
  if (!editable || typed.trim() === '') return
  // The address field had the focus, so the text's selection must be back before there is anything
  // to wrap.
  restoreSelection(toolbar)
  // When nothing was wrapped, no input is announced and the selection stays.
  if (!wrapSelection(editable, 'a', { href: linkAddress(typed) })) return
  tellInput(editable)
  getSelection()?.collapseToEnd()
}

/** In the toolbar, which is no part of the page's order, Tab goes round and Escape back to the text. */
function toolbarKey(event: KeyboardEvent<HTMLElement>, toolbar: ToolbarState): void {
  // Keys that are not in the table give undefined; of those only Escape is handled, the rest keep
  // their usual effect.
  const step = { Tab: event.shiftKey ? -1 : 1, ArrowRight: 1, ArrowLeft: -1 }[event.key]
  if (step === undefined && event.key !== 'Escape') return
  event.preventDefault()
  if (step === undefined) {
    restoreSelection(toolbar)
    return
  }
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const at = buttons.findIndex((button) => button === document.activeElement)
  // With five buttons, a step on from 4 gives 5 % 5 = 0, the first. A step back from 0 gives -1,
  // which at() reads as the last.
  buttons.at((at + step) % buttons.length)?.focus()
}

function LinkField({ toolbar, onClose }: Pick<SelectionToolbarProps, 'toolbar' | 'onClose'>) {
  const t = useTexts('docs')
  const [address, setAddress] = useState('')
  const input = useRef<HTMLInputElement>(null)
  useBorrowedFocus(input)
  return (
    <input
      ref={input}
      className="format-link"
      aria-label={t('format.linkAddress')}
      placeholder={t('format.linkPlaceholder')}
      value={address}
      onChange={(event) => setAddress(event.target.value)}
      onKeyDown={(event) => {
        if (isComposing(event)) return
        if (event.key === 'Escape') {
          event.preventDefault()
          onClose()
        }
        // Enter on an empty address does nothing, and the field stays open. Escape also ends here,
        // already handled.
        if (event.key !== 'Enter' || address.trim() === '') return
        event.preventDefault()
        // Has to come before onClose: it moves the focus into the text, so useBorrowedFocus finds
        // it outside the panel on unmount and does not put an older selection back.
        applyLink(toolbar, address)
        onClose()
      }}
    />
  )
}

/** Stands above what is selected: marks, a link, a comment, a request to the agent. */
export function SelectionToolbar(props: SelectionToolbarProps) {
  const { toolbar, canFormat, canAsk, onComment, onClose } = props
  const t = useTexts('docs')
  const tComments = useTexts('artifacts')
  const place = { rect: toolbar.rect, side: 'above', align: 'center', gap: 8 } as const
  // Stands after the hooks, which must run on every render, and spares an empty bar where nothing
  // is allowed.
  if (!canFormat && !canAsk && !onComment) return null
  if (toolbar.mode === 'link') {
    return (
      <FloatingPanel
        {...place}
        className="format-bar"
        kind="dialog"
        aria-label={t('format.addLink')}
      >
        <LinkField toolbar={toolbar} onClose={onClose} />
      </FloatingPanel>
    )
  }
  return (
    <FloatingPanel
      {...place}
      className="format-bar"
      kind="toolbar"
      aria-label={t('format.label')}
      onMouseDown={(event) => event.preventDefault()}
      onKeyDown={(event) => toolbarKey(event, toolbar)}
    >
      {canFormat &&
        FORMAT_MARKS.map(({ format, keys, icon }) => (
          <IconButton
            key={format}
            of={icon}
            size="sm"
            label={t(`format.${format}`)}
            tooltip={`${t(`format.${format}`)} ${keys}`}
            onClick={() => {
              // Null when the selection spans several text fields; the marks then do nothing.
              if (!toolbar.editable) return
              // A mouse press leaves the focus in the text, as the panel prevents its default.
              // From the keyboard the button has the focus, and the saved range must come back
              // first.
              if (document.activeElement !== toolbar.editable) restoreSelection(toolbar)
              applyInlineFormat(format, toolbar.editable)
            }}
          />
        ))}
      {canFormat && (
        <IconButton
          of="link"
          size="sm"
          label={t('format.link')}
          tooltip={`${t('format.link')} ⌘K`}
          onClick={props.onLinkMode}
        />
      )}
      {canFormat && (onComment || canAsk) && <span className="format-line" />}
      {onComment && (
        <Button variant="subtle" size="sm" onClick={onComment}>
          <Icon of="comment" size={14} />
          {tComments('comments.toolbar.commentLabel')}
        </Button>
      )}
      {canAsk && (
        <Button variant="subtle" size="sm" className="format-ask" onClick={props.onAsk}>
          <Icon of="robot" size={14} />
          {t('ask.label')}
        </Button>
      )}
    </FloatingPanel>
  )
}
