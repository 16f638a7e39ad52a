/*
 * Draws a code listing as a textarea over a coloured copy of the same text, below a bar with the
 * language field and the copy button. useCodeBuffer owns the text: keys and Tab enter through
 * change, leaving the field calls commit, and the returned buffer feeds the textarea, the colours
 * and the copy button alike. The language takes another way: LanguageField holds what is typed,
 * reports it upwards so that the colours follow at once, and posts its own op on blur. The two
 * layers match only while they hold the same text and scroll together.
 */
import { useId, useRef, useState, type KeyboardEvent } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useTextHeight } from '../../../lib/page/use-text-height'
import { cx, IconButton, isComposing } from '../../../ui'
import { useCopy } from '../../components/common/use-copy'
import {
  CODE_FENCE_ALIASES,
  highlightCode,
  isKnownLanguage,
} from '../../components/markdown/code/highlight-code'
import { tabLeadsOut } from '../body/tab-key'
import { useCodeBuffer, type CodeWriting } from './use-code-buffer'
import '../../components/markdown/code/code.css'
import './code-block.css'

interface CodeBlockProps extends CodeWriting {
  readonly editable: boolean
  /** The arrow keys lead out of the code, as Tab belongs to it. */
  readonly onLeave: (id: string, way: 'up' | 'down') => void
}

const COPIED_MS = 1200
/** Colours are drawn anew with each key. */
const LONGEST_COLOURED = 20_000
const INDENT = '  '
/**
 * Written as an escape, since the character itself cannot be seen in the source.
 */
const BYTE_ORDER_MARK = '\uFEFF'

/**
 * Several aliases can lead to one name, so the Set keeps each name once; the names also serve as
 * React keys in the datalist.
 */
const LANGUAGES = [...new Set(Object.values(CODE_FENCE_ALIASES).map(([, name]) => name))]

/** Colours lie under the text, so both must break and measure alike. */
export const canHighlightCode = (code: string, language: string): boolean =>
  isKnownLanguage(language) &&
  code.length <= LONGEST_COLOURED &&
  !code.includes('\r') &&
  !code.startsWith(BYTE_ORDER_MARK)

function LanguageField({
  block,
  editable,
  onOps,
  onShown,
}: CodeBlockProps & {
  readonly onShown: (language: string | null) => void
}) {
  const t = useTexts('docs')
  const list = useId()
  const { id, language } = block
  // Null means that nobody is in the field and the block's own language is shown. An empty string
  // is a real entry: it clears the language.
  const [typed, setTyped] = useState<string | null>(null)
  const show = (text: string | null) => {
    setTyped(text)
    onShown(text)
  }
  return (
    <>
      <input
        className="code-language"
        aria-label={t('code.language')}
        placeholder={t('code.plainText')}
        list={list}
        readOnly={!editable}
        value={typed ?? language}
        onFocus={() => show(language)}
        onChange={(event) => show(event.target.value)}
        onKeyDown={(event) => {
          // Enter only leaves the field, so that the blur handler stays the one place that posts.
          // While an input method is composing, Enter belongs to its word.
          if (event.key === 'Enter' && !isComposing(event)) event.currentTarget.blur()
        }}
        onBlur={() => {
          // One op for the whole edit rather than one per key, and none if the field was merely
          // visited or the old name typed again.
          if (typed !== null && typed !== language) {
            void onOps([{ op: 'update', id, set: { language: typed } }])
          }
          // Hands the display back to the block's language, here and in the colours.
          show(null)
        }}
      />
      <datalist id={list}>
        {LANGUAGES.map((name) => (
          <option key={name}>{name}</option>
        ))}
      </datalist>
    </>
  )
}

function CopyButton({ code }: { readonly code: string }) {
  const t = useTexts('docs')
  const { state, copy } = useCopy(COPIED_MS)
  return state === 'copied' ? (
    <span className="code-copied">{t('code.copied')}</span>
  ) : (
    <IconButton of="copy" size="xs" label={t('code.copy')} onClick={() => void copy(code)} />
  )
}

/** Which way an arrow key leads out of the code, if it does. */
function wayOut(event: KeyboardEvent<HTMLTextAreaElement>): 'up' | 'down' | null {
  const { value, selectionStart, selectionEnd } = event.currentTarget
  // With a modifier held, the arrows select or jump within the text, so they must not lead out.
  if (event.shiftKey || event.altKey || event.ctrlKey || event.metaKey) return null
  // In 'ab\ncd' a caret at 1 has only 'a' before it, so ArrowUp leaves; at 4 it has 'ab\nc' before
  // it, so the key stays a plain caret move. ArrowDown tests what follows the selection's end in
  // the same way.
  if (event.key === 'ArrowUp' && !value.slice(0, selectionStart).includes('\n')) return 'up'
  if (event.key === 'ArrowDown' && !value.slice(selectionEnd).includes('\n')) return 'down'
  return null
}

/** A listing, coloured while it is written. */
export function CodeBlock(props: CodeBlockProps) {
  const { block, editable } = props
  const t = useTexts('docs')
  const { area, buffer, change, commit, composing } = useCodeBuffer(props)
  useTextHeight(area, buffer)
  const colours = useRef<HTMLPreElement>(null)
  const [shownLanguage, setShownLanguage] = useState<string | null>(null)
  // A name still being typed wins over the saved one, so the colours change before any op is
  // posted.
  const language = shownLanguage ?? block.language
  const isColoured = canHighlightCode(buffer, language)

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // These cases keep the browser's own handling: a read-only listing, a word being composed, and
    // a Tab that tabLeadsOut lets through to move the focus.
    if (!editable || isComposing(event) || tabLeadsOut(event)) return
    const way = wayOut(event)
    if (way) props.onLeave(block.id, way)
    // Without this the arrow would also act on the field that was just left, and Tab would move
    // the focus instead of indenting.
    if (way || event.key === 'Tab') event.preventDefault()
    if (event.key === 'Tab') indent(event)
  }
  const indent = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    const field = event.currentTarget
    const { selectionStart: start, selectionEnd: end } = field
    // The indent replaces the selection: 'abcd' with 1 to 3 selected becomes 'a  d', and the caret
    // goes to 1 + 2 = 3.
    change(buffer.slice(0, start) + INDENT + buffer.slice(end))
    const caret = start + INDENT.length
    // The new value reaches the field only when React draws again, which puts the caret at the
    // end. So the caret is set in the next frame, after that.
    requestAnimationFrame(() => field.setSelectionRange(caret, caret))
  }
  return (
    <div className="doc-code">
      <div className="doc-code-bar">
        <LanguageField {...props} onShown={setShownLanguage} />
        <CopyButton code={buffer} />
      </div>
      <div className={cx('doc-code-body', isColoured && 'is-coloured')}>
        {isColoured && (
          <pre ref={colours} aria-hidden="true">
            {/* The highlighter escapes every character of the code. */}
            <code
              className="hljs"
              dangerouslySetInnerHTML={{ __html: `${highlightCode(language, buffer).html}\n` }}
            />
          </pre>
        )}
        <textarea
          ref={area}
          {...composing}
          rows={1}
          spellCheck={false}
          aria-label={t('code.label')}
          {...(editable && { 'aria-description': t('page.leaveHint') })}
          readOnly={!editable}
          value={buffer}
          onChange={(event) => change(event.target.value)}
          onKeyDown={onKeyDown}
          onBlur={commit}
          onScroll={({ currentTarget }) =>
            colours.current?.scrollTo(currentTarget.scrollLeft, currentTarget.scrollTop)
          }
        />
      </div>
    </div>
  )
}
