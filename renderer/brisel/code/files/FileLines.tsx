/*
 * Draws the loaded window of a file as a listbox in which lines are picked by mouse or keys. It
 * keeps no selection itself: each pick goes out through onPick as anchor and focus and comes back
 * as `picked`. Lines carry their numbers in the file, and only lineAt counts from the start of the
 * window.
 */
import { useEffect, useId, useRef, type KeyboardEvent } from 'react'
import { cut } from '../../../lib/cut'
import { useTexts } from '../../../lib/i18n'
import type { WorkspaceFileWindow } from '../../api/coding/operations/files'
import { visibleText } from '../../lib/hidden-characters'
import { spanOf, type PickedLines } from './file-mention'
import { linesOf } from './use-open-file'
import './files.css'

/** Files that programs wrote have lines that no page can draw. */
const LONGEST_LINE = 4000

interface FileLinesProps {
  readonly file: WorkspaceFileWindow
  readonly picked: PickedLines | null
  readonly onPick: (picked: PickedLines) => void
}

/** Lines to pick: one by a press, several with Shift. The arrow keys do the same. */
export function FileLines({ file, picked, onPick }: FileLinesProps) {
  const t = useTexts('code')
  const id = useId()
  const box = useRef<HTMLDivElement>(null)
  const { line_start: start, line_end: end } = file
  const focus = picked?.focus
  // Without a pick the span 0 to -1 holds no line, so nothing is marked as selected.
  const [first, last] = picked ? spanOf(picked) : [0, -1]
  // With Shift the anchor stays and only the focus moves: after 10, Shift on 14 gives anchor 10
  // and focus 14. Without Shift, or with nothing picked yet, both are the pressed line.
  const pick = (line: number, extend: boolean) =>
    onPick({ anchor: extend && picked ? picked.anchor : line, focus: line })

  // Keeps the focus of the first render, so that later picks don't make the view jump to the
  // centre.
  const arrival = useRef(focus)
  useEffect(() => {
    const line = arrival.current
    // A line outside this window finds no element, and nothing scrolls.
    if (line) lineAt(box.current, line - start)?.scrollIntoView({ block: 'center' })
  }, [start])

  const onKeyDown = (event: KeyboardEvent) => {
    // With nothing picked this is the line before the window, so ArrowDown lands on the first: for
    // start 101, 100 + 1.
    const now = focus ?? start - 1
    const steps: Readonly<Record<string, number>> = {
      ArrowDown: now + 1,
      ArrowUp: now - 1,
      Home: start,
      End: end,
    }
    const wanted = steps[event.key]
    // Other keys and shortcuts stay with the browser. Shift isn't excluded, because it extends the
    // pick.
    if (wanted === undefined || event.ctrlKey || event.metaKey || event.altKey) return
    event.preventDefault()
    // Keeps to the loaded lines: in 101 to 200, ArrowDown on 200 stays at 200, and from a focus of
    // 50 it goes to 101.
    const line = Math.min(Math.max(wanted, start), end)
    pick(line, event.shiftKey)
    lineAt(box.current, line - start)?.scrollIntoView({ block: 'nearest' })
  }
  return (
    // Nothing else lets several lines be picked and keeps them as text.
    // oxlint-disable jsx-a11y/prefer-tag-over-role
    <div
      ref={box}
      className="files-lines"
      role="listbox"
      tabIndex={0}
      aria-multiselectable="true"
      aria-label={t('filesPanel.linesAriaLabel', { name: file.name })}
      aria-activedescendant={focus === undefined ? undefined : `${id}-${focus}`}
      onKeyDown={onKeyDown}
    >
      <div>
        {linesOf(file).map((text, index) => {
          const line = start + index
          // Shortens only what is drawn; picks are line numbers and don't depend on it.
          const shown = cut(text, LONGEST_LINE, LONGEST_LINE)
          return (
            // The list has the keys.
            // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/interactive-supports-focus
            <div
              key={line}
              id={`${id}-${line}`}
              role="option"
              aria-selected={line >= first && line <= last}
              data-line={line}
              onMouseDown={(event) => {
                // Otherwise the browser marks the text up to here, too.
                if (event.shiftKey) event.preventDefault()
              }}
              onClick={(event) => pick(line, event.shiftKey)}
            >
              {visibleText(shown) || ' '}
            </div>
          )
        })}
      </div>
    </div>
  )
}

/**
 * Relies on one option per line in file order, so that the place in the window is also the index.
 */
const lineAt = (box: HTMLElement | null, place: number) =>
  box?.querySelectorAll('[role=option]')[place]
