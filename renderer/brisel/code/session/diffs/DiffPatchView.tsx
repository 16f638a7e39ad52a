/*
 * Draws a patch as a table, in blocks of up to a hundred lines, and lets lines be picked by click
 * or keyboard. The patch is parsed once per text and cut into blocks, and a block beyond the first
 * stays an empty placeholder until it comes near. The picked range is state of the outer
 * component, which hands each block only what concerns it, so that memo can skip the others. An
 * effect reports the resulting selection to the parent.
 */
import {
  memo,
  useCallback,
  useEffect,
  useMemo,
  useState,
  type CSSProperties,
  type KeyboardEvent,
} from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useIsNear } from '../../../../lib/page/use-is-near'
import { cx } from '../../../../ui'
import { visibleText } from '../../../lib/hidden-characters'
import { numberOf, selectionOf, type DiffSelection, type PickedRange } from './selection'
import { parseUnifiedDiff, type DiffLine } from './unified-diff'
import './patch.css'

/** More than fit on a screen. The others are drawn once somebody comes near them. */
const LINES_AT_ONCE = 100

interface DiffPatchViewProps {
  readonly patch: string
  /** Lets lines be picked. Null: none are. */
  readonly onSelectionChange?: (selection: DiffSelection | null) => void
}

/** A patch as a table of lines. */
export function DiffPatchView({ patch, onSelectionChange }: DiffPatchViewProps) {
  const t = useTexts('code')
  const lines = useMemo(() => parseUnifiedDiff(patch), [patch])
  const blocks = useMemo(() => inBlocks(lines), [lines])
  // The leading 0 covers an empty patch, where Math.max without arguments would give -Infinity.
  // Taking the maximum per block first also keeps the number of spread arguments small for long
  // patches.
  const width = useMemo(() => Math.max(0, ...blocks.map(widthOf)), [blocks])
  const [picked, setPicked] = useState<PickedRange | null>(null)
  const [shown, setShown] = useState(patch)
  // State is set during rendering on purpose: React then renders again before it draws, so places
  // picked in the old patch don't show up on lines of the new one.
  if (shown !== patch) {
    setShown(patch)
    setPicked(null)
  }
  const pick = useCallback(
    (place: number, extend: boolean) =>
      setPicked((before) => ({ anchor: extend && before ? before.anchor : place, focus: place })),
    [],
  )
  useEffect(
    () => onSelectionChange?.(selectionOf(lines, picked)),
    // It is told what changed, not asked again when it is another function.
    // oxlint-disable-next-line react/exhaustive-deps
    [lines, picked],
  )
  const from = picked ? Math.min(picked.anchor, picked.focus) : -1
  const to = picked ? Math.max(picked.anchor, picked.focus) : -1
  // One line takes the Tab key: the one picked last, or before any pick the first that isn't a
  // header. A patch of headers alone has none, hence -1.
  const tabStop = picked?.focus ?? lines.find(({ kind }) => kind !== 'header')?.index ?? -1
  return (
    <div className="patch">
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions */}
      <table
        aria-label={t('diffPatch.ariaLabel')}
        style={{ '--longest': `${width}ch` } as CSSProperties}
        onKeyDown={moveFocus}
      >
        {blocks.map((block, place) => {
          const [first, last] = [place * LINES_AT_ONCE, (place + 1) * LINES_AT_ONCE - 1]
          // True where the two ranges overlap. Blocks outside get -1 for both ends, so their props
          // stay equal while the selection changes elsewhere. With nothing picked, to is -1 and no
          // block matches.
          const isPicked = from <= last && to >= first
          return (
            <DiffBlock
              key={first}
              lines={block}
              pickedFrom={isPicked ? from : -1}
              pickedTo={isPicked ? to : -1}
              tabStop={tabStop >= first && tabStop <= last ? tabStop : -1}
              onPick={onSelectionChange && pick}
            />
          )
        })}
      </table>
    </div>
  )
}

const inBlocks = (lines: readonly DiffLine[]): readonly (readonly DiffLine[])[] =>
  Array.from({ length: Math.ceil(lines.length / LINES_AT_ONCE) }, (_, place) =>
    lines.slice(place * LINES_AT_ONCE, (place + 1) * LINES_AT_ONCE),
  )

/** Its longest line, in letters. */
const widthOf = (lines: readonly DiffLine[]): number =>
  Math.max(...lines.map(({ text }) => text.length))

interface DiffBlockProps {
  readonly lines: readonly DiffLine[]
  readonly pickedFrom: number
  readonly pickedTo: number
  /** The line that the Tab key comes to. */
  readonly tabStop: number
  readonly onPick?: (place: number, extend: boolean) => void
}

const ROWS = { header: 'is-header', addition: 'is-added', deletion: 'is-removed', context: '' }

const DiffBlock = memo(function DiffBlock(props: DiffBlockProps) {
  const { lines, pickedFrom, pickedTo, tabStop, onPick } = props
  const t = useTexts('code')
  const nameOf = (line: DiffLine): string => {
    // Lines of a hunk without numbers are called by the plain word.
    const name = { line: numberOf(line) ?? 'line' }
    return line.kind === 'deletion'
      ? t('diffPatch.selectRemovedLine', name)
      : t('diffPatch.selectLine', name)
  }
  const [block, isNear] = useIsNear<HTMLTableSectionElement>()
  const [isDrawn, setIsDrawn] = useState(lines[0]?.index === 0)
  // This only ever turns to true, so a block that was drawn keeps its rows, and the focus in them,
  // when it is scrolled away.
  if (isNear && !isDrawn) setIsDrawn(true)
  // The number of lines goes to the styles as a custom property, because the placeholder has no
  // rows to give it a height.
  if (!isDrawn) return <tbody ref={block} style={{ '--lines': lines.length } as CSSProperties} />
  return (
    <tbody>
      {lines.map((line) => {
        const { index, kind, text, oldLine, newLine } = line
        const isPicked = kind !== 'header' && index >= pickedFrom && index <= pickedTo
        const numbers = { className: 'patch-numbers', 'data-old': oldLine, 'data-new': newLine }
        return (
          <tr key={index} className={cx('patch-row', ROWS[kind], isPicked && 'is-picked')}>
            {onPick && kind !== 'header' ? (
              <td>
                <button
                  type="button"
                  {...numbers}
                  aria-label={nameOf(line)}
                  aria-pressed={isPicked}
                  tabIndex={index === tabStop ? 0 : -1}
                  onClick={({ shiftKey }) => onPick(index, shiftKey)}
                />
              </td>
            ) : (
              <td {...numbers} />
            )}
            <td>
              <code>{visibleText(text) || ' '}</code>
            </td>
          </tr>
        )
      })}
    </tbody>
  )
})

/** One stop for the Tab key; the arrows go from line to line. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (step === undefined) return
  // Headers have no button, and neither do blocks not yet drawn, so the arrows skip the former and
  // stop at the edge of the latter.
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const place = buttons.findIndex((button) => button === event.target)
  // Nothing wraps round: the place before the first button and the one after the last are both
  // undefined.
  const next = place < 0 ? undefined : buttons[place + step]
  if (!next) return
  // Keeps the page from scrolling, but only where the focus really moves. Moving it doesn't change
  // what is picked.
  event.preventDefault()
  next.focus()
}
