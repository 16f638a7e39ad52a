/*
 * Draws every kind of text block, from paragraph to callout, through one DocEditable. The kind
 * only changes what surrounds that field: wordsFor gives the placeholder and label, markOf a
 * checkbox or icon, signOf the bullet or number, and roleOf the role for assistive technology. The
 * text itself is handled by the edit props that come from the caller, while the checkbox and the
 * callout title post their own ops through onOps.
 */
import type { AriaAttributes, AriaRole, ReactNode } from 'react'
import { isListBlock, type DocText } from '../../../../shared/documents/document'
import { readRuns } from '../../../../shared/documents/inline/runs'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { isRightToLeft } from '../../../../shared/text/right-to-left'
import { formatLabel, type Translate, useTexts } from '../../../lib/i18n'
import { Checkbox, cx, Icon } from '../../../ui'
import { CALLOUT_TONE_ICONS } from '../insert/block-icons'
import { DocEditable, type DocEditableProps } from '../text/DocEditable'
import './text-block.css'

export interface TextBlockProps {
  readonly block: DocText
  /** What the body wires into the text field. */
  readonly edit: DocEditableProps
  readonly editable: boolean
  /**
   * The place of a numbered item within its list, counted by the caller; signOf takes 1 when it is
   * missing.
   */
  readonly number?: number
  /** It is all that the tab holds. */
  readonly lonely: boolean
  /** What its list knows it by. */
  readonly itemId: string
  readonly onOps: (ops: readonly DocOp[]) => unknown
}

/**
 * One sign per depth, repeated from the start once the three are used up.
 */
const BULLETS = ['•', '◦', '▪'] as const

/** Drawn by the stylesheet: it is no text of the page, and the caret passes it. */
function signOf({ type, indent = 0 }: DocText, number = 1): string | undefined {
  if (type === 'numbered') return `${number}.`
  // An indent of 4 gives 4 % 3 = 1, so '◦' again. Kinds that are not lists get undefined, which
  // leaves the data-sign attribute out.
  return type === 'bullet' ? BULLETS[indent % BULLETS.length] : undefined
}

/**
 * There are two fallbacks: a missing tone counts as 'info', and a tone without an entry in the
 * table gets the info icon.
 */
export const CalloutIcon = ({ tone = 'info' }: { readonly tone?: string }) => (
  <Icon of={CALLOUT_TONE_ICONS[tone] ?? 'info'} />
)

/**
 * The placeholder is a hint for the eye and the label a name for assistive technology. They differ
 * where the hint says what to do, as in a paragraph, or where a task shares the hint of the other
 * list items. A heading without a level counts as level 2, as it does in roleOf and in data-level.
 */
function wordsFor({ type, level = 2 }: DocText, lonely: boolean, t: Translate<'docs'>) {
  switch (type) {
    case 'heading': {
      const name = t('block.kind.heading', { level })
      return { placeholder: name, label: name }
    }
    case 'task':
      return { placeholder: t('block.kind.listItem'), label: t('block.kind.task') }
    case 'bullet':
    case 'numbered':
      return { placeholder: t('block.kind.listItem'), label: t('block.kind.listItem') }
    case 'quote':
    case 'callout':
      return { placeholder: t(`block.kind.${type}`), label: t(`block.kind.${type}`) }
    case 'paragraph':
      // The lonely paragraph invites to start writing; any other one points to the slash instead.
      return {
        placeholder: t(lonely ? 'block.startWriting' : 'block.typeSlash'),
        label: t('block.kind.paragraph'),
      }
  }
}

function TaskBox({ block, editable, onOps }: Omit<TextBlockProps, 'edit' | 'lonely' | 'itemId'>) {
  const t = useTexts('docs')
  const { id, done = false, text } = block
  // The label names what a click will do, not the present state; that is told by checked.
  const act = t(done ? 'block.markNotDone' : 'block.markDone')
  // Chips are left out, so the label is built from written words alone. If nothing remains, as in
  // an empty task, the bare action is the label.
  const words = readRuns(text).flatMap((run) => (run.kind === 'chip' ? [] : [run.text]))
  return (
    <Checkbox
      className="doc-task-box"
      checked={done}
      aria-label={words.length > 0 ? formatLabel(act, words.join('')) : act}
      disabled={!editable}
      onCheckedChange={() => onOps([{ op: 'update', id, set: { done: !done } }])}
    />
  )
}

/**
 * Only tasks and callouts have an element of their own here. The signs of lists travel in
 * data-sign instead, so null is right for them.
 */
function markOf(props: TextBlockProps): ReactNode {
  const { block } = props
  switch (block.type) {
    case 'task':
      return <TaskBox {...props} />
    case 'callout':
      return <CalloutIcon tone={block.tone} />
    case 'numbered':
    case 'bullet':
    case 'paragraph':
    case 'heading':
    case 'quote':
      return null
  }
}

function CalloutTitle({ block, editable, onOps }: TextBlockProps) {
  // An empty title draws no field at all, so clearing the title removes the field once the block
  // comes back without it.
  if (block.type !== 'callout' || !block.title) return null
  return (
    <DocEditable
      className="doc-callout-title"
      value={block.title}
      plain
      singleLine
      editable={editable}
      onCommit={(title) => void onOps([{ op: 'update', id: block.id, set: { title } }])}
    />
  )
}

/** What those who hear the page can jump to. The elements stay the same when the kind changes. */
function roleOf({ type, level = 2, indent = 0 }: DocText): AriaAttributes & { role?: AriaRole } {
  switch (type) {
    case 'heading':
      return { role: 'heading', 'aria-level': level }
    case 'bullet':
    case 'numbered':
    case 'task':
      // aria-level counts from 1 and indent from 0, so an item that is not indented is level 1.
      // The list that owns these items refers to them by the id set in TextBlock.
      return { role: 'listitem', 'aria-level': indent + 1 }
    case 'paragraph':
    case 'quote':
    case 'callout':
      return {}
  }
}

/**
 * A block of text of any kind. The field stays the same element when the kind changes, and keeps its
 * caret.
 */
export function TextBlock(props: TextBlockProps) {
  // The mark and the title keep their places among the children even when they draw nothing, and
  // the field has a fixed key. Both let React keep the same field when the kind changes.
  const { block, edit, lonely } = props
  const t = useTexts('docs')
  const { placeholder, label } = wordsFor(block, lonely, t)
  return (
    <div
      {...roleOf(block)}
      id={isListBlock(block) ? props.itemId : undefined}
      // The mark of an item stands where its words begin.
      dir={isListBlock(block) && isRightToLeft(block.text) ? 'rtl' : undefined}
      className={cx('doc-text', `doc-text--${block.type}`)}
      data-level={block.type === 'heading' ? (block.level ?? 2) : undefined}
      data-tone={block.type === 'callout' ? (block.tone ?? 'info') : undefined}
      data-indent={block.indent || undefined}
      data-sign={signOf(block, props.number)}
    >
      {markOf(props)}
      <CalloutTitle {...props} />
      <DocEditable
        {...edit}
        key="text"
        className={cx(block.type === 'task' && block.done && 'is-done')}
        placeholder={placeholder}
        ariaLabel={label}
      />
    </div>
  )
}
