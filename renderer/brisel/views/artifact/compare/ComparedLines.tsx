/*
 * Shows two versions of a text next to each other, with the changed lines marked. Text and marks
 * are separate layers which agree only because every line has the same fixed height, so positions
 * are computed and never measured. When the chosen change moves, each pane scrolls itself to its
 * own range of that hunk.
 */
import { useEffect, useRef } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { HIGHLIGHT_MS } from '../../../lib/artifacts/comparison-navigator'
import type { DiffHunk, LineDiff } from '../../../lib/artifacts/line-diff'
import type { ChangePlace } from './use-compared'
import './compare.css'

interface ComparedLinesProps {
  readonly diff: LineDiff
  readonly place: ChangePlace
  readonly beforeLabel: string
  readonly afterLabel: string
}

/** Both versions as they are written. */
export function ComparedLines({ diff, place, beforeLabel, afterLabel }: ComparedLinesProps) {
  const t = useTexts('artifacts')
  return (
    <div className="compare-grid">
      <section data-comparison-pane="before">
        <p className="compare-side">{t('comparison.beforeLabel', { label: beforeLabel })}</p>
        <DiffLines diff={diff} side="before" place={place} />
      </section>
      <section data-comparison-pane="after">
        <p className="compare-side">{t('comparison.afterLabel', { label: afterLabel })}</p>
        <DiffLines diff={diff} side="after" place={place} />
      </section>
    </div>
  )
}

interface DiffLinesProps {
  readonly diff: LineDiff
  readonly side: 'before' | 'after'
  readonly place: ChangePlace
}

/**
 * In pixels. The text must be set with exactly this line height, or marks and scroll positions
 * drift away from their lines.
 */
const LINE_HEIGHT = 20
/** Laid out together, once somebody comes near. */
const LINES_A_PIECE = 200

/**
 * Cuts the lines into blocks: 450 lines give ceil(2.25) = 3 blocks of 200, 200 and 50. No lines
 * give no block.
 */
function piecesOf(lines: readonly string[]): readonly (readonly string[])[] {
  const count = Math.ceil(lines.length / LINES_A_PIECE)
  return Array.from({ length: count }, (_, at) =>
    lines.slice(at * LINES_A_PIECE, (at + 1) * LINES_A_PIECE),
  )
}

/**
 * Sets the least width of the text in `ch`, so that it does not depend on which blocks are laid
 * out. A longest line of 120 characters gives 120ch, no lines give 0.
 */
const longestOf = (lines: readonly string[]): number =>
  lines.reduce((most, { length }) => Math.max(most, length), 0)

/**
 * A hunk lies at different lines in the two versions, so each pane must ask for its own side.
 */
const rangeOf = (hunk: DiffHunk, side: DiffLinesProps['side']): readonly [number, number] =>
  side === 'before' ? [hunk.beforeStart, hunk.beforeEnd] : [hunk.afterStart, hunk.afterEnd]

/** Lines are of one height: the marks lie behind them, and those far away need not be there to take their place. */
function DiffLines({ diff, side, place }: DiffLinesProps) {
  const lines = diff[side]
  const pane = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const box = pane.current
    const hunk = diff.hunks[place.index]
    if (!box || !hunk) return
    box.scrollTop = rangeOf(hunk, side)[0] * LINE_HEIGHT - box.clientHeight / 2
    // On opening, the pane only scrolls. The mark flashes once somebody has stepped, and again on
    // each step, because every step makes a new `place` even if the index stays the same.
    if (place.steps === 0) return
    const mark = box.querySelector(`[data-change-index="${place.index}"]`)
    mark?.animate([{ background: 'var(--accent)' }, {}], HIGHLIGHT_MS)
  }, [diff, side, place])
  return (
    // Long lines scroll with the keyboard, too.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
    <div ref={pane} className="diff" tabIndex={0}>
      <div className="diff-text">
        {diff.hunks.map((hunk, index) => {
          // Lines count from 0 and the end is included in the height: a range from 4 to 6 gives
          // top 80 and height 60.
          const [start, end] = rangeOf(hunk, side)
          return (
            <span
              key={start}
              className="diff-change"
              data-change-index={index}
              style={{ top: start * LINE_HEIGHT, height: (end - start + 1) * LINE_HEIGHT }}
            />
          )
        })}
        <pre style={{ minWidth: `${longestOf(lines)}ch` }}>
          {piecesOf(lines).map((piece, at) => (
            <div key={at} className="diff-piece" style={{ height: piece.length * LINE_HEIGHT }}>
              {piece.join('\n')}
            </div>
          ))}
        </pre>
      </div>
    </div>
  )
}
