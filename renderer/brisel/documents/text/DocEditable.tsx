/*
 * Lets the browser edit a text in place while an `EditableField` decides when the typed text is
 * committed. React writes the content once; later values reach the element through `takeValue`,
 * which can merge them with unsaved typing. The component passes events on to the field and links
 * it to the latest callbacks after each drawing. Text still waiting is flushed when the page is
 * hidden and when the component goes away.
 */
import {
  useContext,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  type AriaAttributes,
  type ClipboardEvent,
  type CompositionEvent,
  type FocusEventHandler,
  type InputEvent,
  type KeyboardEvent,
  type Ref,
} from 'react'
import { cx } from '../../../ui'
import { filesFromClipboard } from '../../components/common/file-transfer'
import { EditableField, htmlOf } from './editable-field'
import { readPaste } from '../paste/pasted-text'
import { useDirtyFlag } from './saving-tracker'
import { TypingNotesContext } from './typing-notes'
import { commitOnPageHide } from './unsaved-fields'
import './editable.css'

export type DocEditableHandle = Pick<
  EditableField,
  'el' | 'flush' | 'read' | 'set' | 'discard' | 'focus'
>

export interface DocEditableProps {
  readonly ref?: Ref<DocEditableHandle>
  /** The text as the document has it: with markup, or plain. */
  readonly value: string
  /** Answering false rejects the text, which stays until the field is left. */
  readonly onCommit?: (text: string) => boolean | void
  /**
   * Takes the place of the note that otherwise goes to `TypingNotesContext`.
   */
  readonly onTyping?: (text: string | null) => void
  readonly onKeyDown?: (event: KeyboardEvent<HTMLElement>, field: DocEditableHandle) => void
  /** Once letters or a word stand there: what an input method still composes is neither. */
  readonly onWritten?: (field: DocEditableHandle, length: number) => void
  /** Answering true takes the paste over. */
  readonly onPaste?: (event: ClipboardEvent<HTMLElement>, text: string) => boolean
  /**
   * Without it, images in a paste are passed over and its text is read.
   */
  readonly onPasteImages?: (files: readonly File[]) => void
  readonly onFocus?: FocusEventHandler<HTMLElement>
  readonly onBlur?: FocusEventHandler<HTMLElement>
  readonly placeholder?: string
  readonly editable?: boolean
  readonly className?: string
  readonly plain?: boolean
  readonly as?: 'div' | 'p' | 'h1' | 'h2' | 'h3' | 'h4' | 'span' | 'figcaption' | 'blockquote'
  readonly ariaLabel?: string
  readonly ariaDescription?: string
  /**
   * Affects `aria-multiline` and how a paste is inserted. The Enter key is not handled here, but
   * left to `onKeyDown`.
   */
  readonly singleLine?: boolean
  readonly dataBlock?: string
  readonly aria?: AriaAttributes
}

const imagesIn = ({ clipboardData }: ClipboardEvent): readonly File[] =>
  filesFromClipboard(clipboardData).filter(({ type }) => type.startsWith('image/'))

/** A text that is edited where it stands. Its element's content is its own: drawing leaves it alone. */
export function DocEditable(props: DocEditableProps) {
  const { value, editable = true, plain = false, singleLine = false, as: Tag = 'div' } = props
  const element = useRef<HTMLElement>(null)
  const dirtyChanged = useDirtyFlag()
  const id = useId()
  const noteField = useContext(TypingNotesContext)
  // Kept from the first drawing, because React writes `innerHTML` again when the markup differs,
  // which would wipe out the caret and what was typed. `isEmpty` is frozen too, since the field
  // itself updates `data-empty` from then on.
  const [first] = useState(() => ({
    html: { __html: htmlOf(value, plain) },
    isEmpty: value === '',
  }))
  // One field for the life of the component. A later change of `plain` does not reach it.
  const [field] = useState(() => new EditableField(value, plain))
  useImperativeHandle(props.ref, () => field, [field])
  // Has no dependency list on purpose: the field outlives each drawing and would otherwise call an
  // old `onCommit`. It stands before the effect with `takeValue`, which needs the connected
  // element.
  useLayoutEffect(() => {
    const { onCommit } = props
    // The note is a function that commits the text typed so far; null takes the note back.
    const noteTyping = (text: string | null) =>
      noteField?.(id, text === null ? null : () => onCommit?.(text))
    field.connect(element.current, {
      commit: (text) => onCommit?.(text),
      typing: props.onTyping ?? noteTyping,
      dirtyChanged,
    })
  })
  useLayoutEffect(() => field.takeValue(value), [field, value])
  useEffect(() => {
    const stop = commitOnPageHide(field.flush)
    // The field holds its own reference to the element, so the text can still be read after the
    // element has left the page.
    return () => {
      stop()
      field.flush()
    }
  }, [field])

  const paste = (event: ClipboardEvent<HTMLElement>) => {
    const images = imagesIn(event)
    // The browser's own paste is stopped in every case, as it would bring foreign markup into the
    // element.
    event.preventDefault()
    if (images.length > 0 && props.onPasteImages) {
      props.onPasteImages(images)
      return
    }
    const text = readPaste(event.clipboardData)
    if (!props.onPaste?.(event, text.markdown)) text.insert({ plain, singleLine })
  }

  // When false, the text gets no role, label or handlers, and the fallback below turns editing
  // off.
  const editing = editable && {
    contentEditable: true,
    suppressContentEditableWarning: true,
    spellCheck: true,
    role: 'textbox',
    'aria-multiline': singleLine ? undefined : true,
    // Where nobody can write, it is plain text, and a name would stand in place of the words.
    'aria-label': props.ariaLabel,
    'aria-description': props.ariaDescription,
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => props.onKeyDown?.(event, field),
    onInput: (event: InputEvent<HTMLElement>) => {
      const { data, isComposing } = event.nativeEvent
      // A space ends a word, which lets the field commit during typing without pauses. If a change
      // began 2.3 seconds ago, the space commits it; after 1.5 seconds it does not, as the limit
      // is 2 seconds.
      field.noteInput(data === ' ')
      if (!isComposing) props.onWritten?.(field, 1)
    },
    onCompositionStart: field.beginComposing,
    onCompositionEnd: ({ data }: CompositionEvent) => {
      // Hands over the current document value, because `takeValue` turns new values away while
      // composing.
      field.endComposing(value)
      // Input events during composing were not reported, so the whole word counts here: three
      // composed letters give 3.
      props.onWritten?.(field, data.length)
    },
    onPaste: paste,
    onFocus: props.onFocus,
    onBlur: (event: React.FocusEvent<HTMLElement>) => {
      // Comes before the caller's handler, which then finds the text committed or, if it was
      // rejected, put back.
      field.leave()
      props.onBlur?.(event)
    },
  }
  return (
    <Tag
      ref={element as Ref<never>}
      className={cx('doc-editable', props.className)}
      data-placeholder={props.placeholder ?? ''}
      data-empty={first.isEmpty}
      data-block={props.dataBlock}
      {...props.aria}
      {...(editing || { contentEditable: false })}
      dangerouslySetInnerHTML={first.html}
    />
  )
}
