import {
  type ClipboardEvent,
  type KeyboardEvent,
  memo,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { onEvent } from '../../../../lib/page/on-event'
import { isComposing } from '../../../../ui'
import { useSkillCatalogue, useSkillLabels } from '../../chat/skill-catalogue'
import { actionOfKey } from './composer-keys'
import {
  type ComposerSegment,
  fenceAtCaret,
  findCodeFences,
  segmentLines,
  splitComposerSegments,
} from './composer-text'
import { type TextInsertion, typeInto, withInsertion } from './insert-text'
import { type SlashMenuItem, slashMenuItems, slashQueryAt } from './slash-menu'
import { SlashMenu } from './SlashMenu'
import '../composer.css'

type Selection = readonly [start: number, end: number]

/** What the composer does with the text from outside. */
export interface ComposerTextHandle {
  readonly focus: () => void
  /** Puts a text in place of the one there, and selects in it. */
  readonly replaceAll: (text: string, selection: Selection) => void
}

interface ComposerTextProps {
  readonly ref: Ref<ComposerTextHandle>
  readonly text: string
  readonly onText: (text: string) => void
  readonly onSend: () => void
  readonly onPaste: (event: ClipboardEvent) => void
  readonly onInFence: (isInFence: boolean) => void
  /** What the slash menu offers besides skills. */
  readonly slashActions: readonly SlashMenuItem[]
  readonly projectName?: string
  readonly placeholder: string
}

/** The field of the composer: a plain text area that knows code blocks and the names of skills. */
export function ComposerText(props: ComposerTextProps) {
  const { ref, text, placeholder, onInFence } = props
  const area = useRef<HTMLTextAreaElement>(null)
  const [caret, setCaret] = useState(0)
  const [isFocused, setIsFocused] = useState(false)
  // A draft is written on at its end.
  const pending = useRef<Selection | null>([text.length, text.length])

  const insert = (insertion: TextInsertion, selection: Selection) => {
    const field = area.current
    if (!field) return
    if (!typeInto(field, insertion)) {
      props.onText(withInsertion(field.value, insertion))
      pending.current = selection
    }
    field.setSelectionRange(...selection)
    setCaret(selection[0])
  }
  const menu = useSlashMenu({ ...props, caret, isFocused, insert })

  useLayoutEffect(() => keepTextOnce(area.current), [])
  useLayoutEffect(() => {
    if (!pending.current) return
    area.current?.setSelectionRange(...pending.current)
    pending.current = null
  })
  useImperativeHandle(ref, () => ({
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
  useEffect(() => onInFence(isInFence), [isInFence, onInFence])

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (isComposing(event) || menu.takesKey(event)) return
    const { value, selectionStart } = event.currentTarget
    const action = actionOfKey(event, value, selectionStart)
    if (action.kind === 'usual') return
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
      <Overlay text={text} area={area} />
      <textarea
        ref={area}
        className="composer-textarea"
        rows={1}
        spellCheck={false}
        value={text}
        placeholder={placeholder}
        aria-label={placeholder}
        {...menu.fieldProps}
        onChange={(event) => {
          props.onText(event.target.value)
          setCaret(event.target.selectionStart)
        }}
        onSelect={(event) => setCaret(event.currentTarget.selectionStart)}
        onKeyDown={onKeyDown}
        onPaste={props.onPaste}
        onFocus={() => setIsFocused(true)}
        onBlur={() => setIsFocused(false)}
      />
      {menu.element}
    </div>
  )
}

/**
 * React also writes each new text down as the one that a form would go back to. For every key, the
 * browser would copy the whole text and look through the styles around the field.
 */
function keepTextOnce(area: HTMLTextAreaElement | null): void {
  if (area) Object.defineProperty(area, 'defaultValue', { get: () => area.value, set: () => {} })
}

const nothingAt = (caret: number): TextInsertion => ({ from: caret, to: caret, text: '' })

interface OverlayProps {
  readonly text: string
  readonly area: { readonly current: HTMLTextAreaElement | null }
}

/**
 * The same text behind the field, with its code and mentions marked. Only where there are some: a
 * plain text draws itself.
 */
function Overlay({ text, area }: OverlayProps) {
  const names = useSkillLabels()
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

interface SlashMenuUse extends ComposerTextProps {
  readonly caret: number
  readonly isFocused: boolean
  readonly insert: (insertion: TextInsertion, selection: Selection) => void
}

const MENU_ID = 'composer-slash-menu'

function useSlashMenu({ text, caret, isFocused, slashActions, projectName, insert }: SlashMenuUse) {
  const { skills } = useSkillCatalogue()
  const [closedAt, setClosedAt] = useState<string | null>(null)
  const [highlight, setHighlight] = useState({ query: '', index: 0 })

  const slash = isFocused ? slashQueryAt(text, caret) : null
  const query = slash?.query ?? ''
  const place = `${slash?.at}:${query}`
  const items = useMemo(
    () => slashMenuItems(query, slashActions, skills, projectName),
    [query, slashActions, skills, projectName],
  )
  const isOpen = slash !== null && closedAt !== place && items.length > 0
  const index = highlight.query === place ? Math.min(highlight.index, items.length - 1) : 0
  const moveTo = (next: number) =>
    setHighlight({ query: place, index: (next + items.length) % items.length })

  const pick = (item: SlashMenuItem | undefined) => {
    if (!slash || !item) return
    const added = item.kind === 'skill' ? `/${item.name} ` : ''
    const end = slash.at + added.length
    insert({ from: slash.at, to: caret, text: added }, [end, end])
    if (item.run) requestAnimationFrame(item.run)
  }
  const takesKey = (event: KeyboardEvent): boolean => {
    if (!isOpen) return false
    const act = {
      ArrowDown: () => moveTo(index + 1),
      ArrowUp: () => moveTo(index - 1),
      Enter: () => pick(items[index]),
      Tab: () => pick(items[index]),
      Escape: () => setClosedAt(place),
    }[event.key]
    if (!act) return false
    event.preventDefault()
    act()
    return true
  }
  return {
    takesKey,
    fieldProps: isOpen
      ? ({
          'aria-autocomplete': 'list',
          'aria-controls': MENU_ID,
          'aria-activedescendant': `${MENU_ID}-${index}`,
        } as const)
      : {},
    element: isOpen && (
      <SlashMenu id={MENU_ID} items={items} index={index} onHighlight={moveTo} onPick={pick} />
    ),
  }
}
