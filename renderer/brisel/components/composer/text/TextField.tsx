import {
  type AriaAttributes,
  type ClipboardEvent,
  type KeyboardEvent,
  memo,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react'
import { onEvent } from '../../../../lib/page/on-event'
import { useTextHeight } from '../../../../lib/page/use-text-height'
import { isComposing } from '../../../../ui'
import { actionOfKey, lineEnd, lineStart } from './composer-keys'
import {
  type ComposerSegment,
  fenceAtCaret,
  findCodeFences,
  segmentLines,
  splitComposerSegments,
} from './composer-text'
import type { Selection, TextInsertion } from './insert-text'
import { type Lengthen, useAppending } from './use-appending'
import type { TextPlace } from './use-text-place'
import { isOneLine } from './visual-line'
import '../composer.css'

/** What the composer does with the text from outside. */
export interface ComposerTextHandle {
  readonly focus: () => void
  /** Puts a text in place of the one there, and selects in it. */
  readonly replaceAll: (text: string, selection: Selection) => void
  /** Writes on at the end, and leaves the person where they are. */
  readonly append: (lengthen: Lengthen, phrase?: TextInsertion['phrase']) => void
}

/** What opens over a text while it is written. */
export interface TextMenu {
  /** Whether a key was for the menu. */
  readonly takesKey: (event: KeyboardEvent<HTMLTextAreaElement>) => boolean
  readonly fieldProps: AriaAttributes
  readonly element: ReactNode
}

export interface TextFieldProps {
  readonly ref: Ref<ComposerTextHandle>
  readonly text: string
  readonly onText: (text: string) => void
  readonly onSend: () => void
  readonly onPaste: (event: ClipboardEvent) => void
  readonly onInFence?: (isInFence: boolean) => void
  readonly placeholder: string
  /** In place of the placeholder, for those who hear the page. */
  readonly label?: string
  readonly disabled?: boolean
}

interface OwnProps extends TextFieldProps {
  readonly place: TextPlace
  readonly menu: TextMenu
  /** The names that are marked behind a slash. */
  readonly names: ReadonlySet<string>
}

/** The field of every composer: a plain text area that knows blocks of code. */
export function TextField(props: OwnProps) {
  const { ref, text, place, menu, onInFence, placeholder } = props
  const { area, caret, setCaret, setIsFocused, insert } = place
  const { append, composing } = useAppending(place, props.onText)
  useTextHeight(area, text)

  useImperativeHandle(ref, () => ({
    append,
    focus: () => area.current?.focus(),
    replaceAll(next, selection) {
      const field = area.current
      if (!field) return
      field.focus()
      if (field.value === next) field.setSelectionRange(...selection)
      else insert({ from: 0, to: field.value.length, text: next }, selection)
    },
  }))

  const fences = useMemo(() => findCodeFences(text).fences, [text])
  const isInFence = fenceAtCaret(fences, caret) !== null
  useEffect(() => onInFence?.(isInFence), [isInFence, onInFence])

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (isComposing(event) || menu.takesKey(event)) return
    const { value, selectionStart } = event.currentTarget
    const action = actionOfKey(event, value, selectionStart)
    if (action.kind === 'usual' || staysInLine(event)) return
    event.preventDefault()
    if (action.kind === 'send') props.onSend()
    else if (action.kind === 'move') insert(nothingAt(action.caret), [action.caret, action.caret])
    else {
      const { at, text: added, caret: next } = action
      insert({ from: at, to: at, text: added }, [next, next])
    }
  }

  return (
    <div className="composer-text">
      <Overlay text={text} names={props.names} area={area} />
      <textarea
        ref={area}
        className="composer-textarea"
        rows={1}
        // While the agent works, a phone has no other way to send.
        enterKeyHint="send"
        spellCheck={false}
        value={text}
        placeholder={placeholder}
        aria-label={props.label ?? placeholder}
        disabled={props.disabled}
        {...menu.fieldProps}
        onChange={(event) => {
          props.onText(event.target.value)
          setCaret(event.target.selectionStart)
        }}
        onSelect={(event) => setCaret(event.currentTarget.selectionStart)}
        onKeyDown={onKeyDown}
        onPaste={props.onPaste}
        {...composing}
        onFocus={() => setIsFocused(true)}
        onBlur={() => setIsFocused(false)}
      />
      {menu.element}
    </div>
  )
}

/** Whether an arrow key leads to another part of a line that is too long for the field. */
function staysInLine({ key, currentTarget: field }: KeyboardEvent<HTMLTextAreaElement>): boolean {
  const { value, selectionStart: caret } = field
  if (key === 'ArrowUp') return !isOneLine(field, lineStart(value, caret), caret)
  return key === 'ArrowDown' && !isOneLine(field, caret, lineEnd(value, caret))
}

const nothingAt = (caret: number): TextInsertion => ({ from: caret, to: caret, text: '' })

interface OverlayProps {
  readonly text: string
  readonly names: ReadonlySet<string>
  readonly area: { readonly current: HTMLTextAreaElement | null }
}

/**
 * The same text behind the field, with its code and mentions marked. Only where there are some: a
 * plain text draws itself.
 */
function Overlay({ text, names, area }: OverlayProps) {
  const segments = useMemo(() => splitComposerSegments(text, names), [text, names])
  const layer = useRef<HTMLDivElement>(null)
  const isMarked = segments.some(({ kind }) => kind !== 'plain')

  useLayoutEffect(() => {
    const field = area.current
    if (!field || !isMarked) return
    const follow = () => {
      if (layer.current) layer.current.scrollTop = field.scrollTop
    }
    follow()
    return onEvent(field, 'scroll', follow)
  })

  if (!isMarked) return null
  return (
    <div ref={layer} className="composer-textarea-overlay" aria-hidden="true">
      {segmentLines(segments).map((line, index) => (
        // oxlint-disable-next-line react/no-array-index-key
        <OverlayLine key={index} segments={line} />
      ))}
    </div>
  )
}

type Segments = readonly ComposerSegment[]

const areSame = (a: { readonly segments: Segments }, b: { readonly segments: Segments }): boolean =>
  a.segments.length === b.segments.length &&
  a.segments.every(({ kind, text }, index) => {
    const other = b.segments[index]
    return kind === other?.kind && text === other.text
  })

/** In a long text, a key draws only its own line anew. */
const OverlayLine = memo(function OverlayLine({ segments }: { readonly segments: Segments }) {
  return (
    <div>
      {segments.map(({ kind, text }, index) =>
        kind === 'plain' ? (
          text
        ) : (
          // oxlint-disable-next-line react/no-array-index-key
          <span key={index} className={`overlay-${kind}`}>
            {text}
          </span>
        ),
      )}
      {/* An empty line keeps its height. */}
      {segments.length === 0 && '\u200B'}
    </div>
  )
}, areSame)
