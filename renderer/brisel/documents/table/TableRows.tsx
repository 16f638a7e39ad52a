/*
 * Draws the rows of a table in segments, of which only some are real table rows. The others rest
 * as one box of plain words each, with a set height, so that the page keeps its length and the
 * words stay in it. useSegments says which segments are drawn, and each segment's element is
 * watched so that this can change. A hidden body with the longest text of each column keeps the
 * column widths steady meanwhile.
 */
import { memo, useRef, type ReactNode } from 'react'
import { cellText } from '../../../../shared/documents/cells'
import { columnRules } from '../../../../shared/documents/column-kinds'
import type { DocColumn } from '../../../../shared/documents/document'
import { cx } from '../../../ui'
import {
  isSameSegment,
  useSegments,
  useWatchedSegment,
  type Segment,
  type Segments,
} from '../near/use-segments'
import { inlinePlainText } from '../text/inline'
import type { RowGroup } from './row-groups'
import { rowWords } from './row-words'
import { isLongText, TableRow, type TableActions } from './TableRow'
import './table.css'

/**
 * The height assumed for a row while heights knows nothing of its group: 25 such rows take 825
 * pixels.
 */
const ROW_PX = 33

interface TableRowsProps {
  readonly groups: readonly RowGroup[]
  readonly columns: readonly DocColumn[]
  readonly editable: boolean
  readonly actions: TableActions
}

interface SegmentProps extends Omit<TableRowsProps, 'groups'>, Pick<Segments<RowGroup>, 'onDraw'> {
  readonly segment: Segment<RowGroup>
}

/**
 * Compares what a segment shows. A new onDraw or new heights alone don't draw it again.
 */
const isSame = (one: SegmentProps, other: SegmentProps): boolean =>
  isSameSegment(one.segment, other.segment) &&
  one.columns === other.columns &&
  one.editable === other.editable &&
  one.actions === other.actions

/**
 * A row's index is its group's start plus its place in the group: the third row of a group
 * starting at 25 has index 27.
 */
const DrawnRows = memo(function DrawnRows({ segment, onDraw, ...props }: SegmentProps) {
  const body = useRef<HTMLTableSectionElement>(null)
  useWatchedSegment(body, segment, onDraw)
  return (
    <tbody ref={body}>
      {segment.groups.map(({ rows, start }) =>
        rows.map((row, at) => <TableRow key={row.id} row={row} index={start + at} {...props} />),
      )}
    </tbody>
  )
}, isSame)

interface RestingRowsProps extends SegmentProps, Pick<Segments<RowGroup>, 'heights'> {}

/** From which row to which, for those who hear the page. */
function nameOf(groups: readonly RowGroup[], [first]: readonly DocColumn[]): string {
  // Takes the first column's text from the very first and the very last row, such as "Rye –
  // Spelt". A missing row or column leaves its side empty.
  const ends = [groups[0]?.rows[0], groups.at(-1)?.rows.at(-1)]
  return ends.map((row) => (row && first ? cellText(row.cells, first.id) : '')).join(' – ')
}

/**
 * The box lists the keys of its groups in data-groups, parted by spaces. drawnRow looks there for
 * a row that has no element yet, so a key must not contain a space.
 */
const RestingRows = memo(function RestingRows(props: RestingRowsProps) {
  const { segment, columns, onDraw, heights } = props
  const { groups } = segment
  const box = useRef<HTMLDivElement>(null)
  useWatchedSegment(box, segment, onDraw)
  const height = groups.reduce(
    (sum, { key, rows }) => sum + (heights.get(key) ?? rows.length * ROW_PX),
    0,
  )
  return (
    <div
      ref={box}
      className="doc-resting-rows"
      data-resting
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- no field is in it
      role="group"
      aria-label={nameOf(groups, columns)}
      data-groups={groups.map(({ key }) => key).join(' ')}
      style={{ height }}
    >
      {groups.map(({ rows }) => rowWords({ columns, rows })).join('\n')}
    </div>
  )
}, isSame)

/**
 * Of texts equally long the first wins, and an empty list gives an empty text.
 */
const longest = (texts: readonly string[]): string =>
  texts.reduce((one, other) => (other.length > one.length ? other : one), '')

/**
 * Keyed by the group object. This works because a group whose rows changed is a new object, while
 * untouched groups stay the same; entries of dropped groups can be collected.
 */
const widestIn = new WeakMap<RowGroup, ReadonlyMap<string, string>>()

/** The longest text of each column in a group, read anew only where something changed. */
function widestOf(group: RowGroup, columns: readonly DocColumn[]): ReadonlyMap<string, string> {
  // A removed column leaves the known texts usable. An added one is missing from them, so the
  // group is read again.
  const known = widestIn.get(group)
  if (known && columns.every(({ id }) => known.has(id))) return known
  const widest = new Map(
    columns.map(({ id }) => [id, longest(group.rows.map(({ cells }) => cellText(cells, id)))]),
  )
  widestIn.set(group, widest)
  return widest
}

/** The widest texts of all columns: these keep their widths, whichever rows are drawn. */
const Widths = memo(function Widths({
  groups,
  columns,
}: Pick<TableRowsProps, 'groups' | 'columns'>) {
  // Done in two steps: the longest per group, then the longest of those. If one group gives "Rye"
  // and another "Spelt", the column gets "Spelt", and an edit makes only its own group be read
  // again.
  const all = groups.map((group) => widestOf(group, columns))
  const widest = columns.map(({ id }) =>
    inlinePlainText(longest(all.map((texts) => texts.get(id) ?? ''))),
  )
  return (
    <tbody className="doc-widths" aria-hidden="true">
      <tr>
        {columns.map(({ id, kind }, at) => (
          <td
            key={id}
            className={cx(
              columnRules(kind).isNumeric && 'is-number',
              isLongText(widest[at] ?? '') && 'is-long',
            )}
          >
            <span className={cx('doc-cell', columnRules(kind).hasOptions && 'doc-status')}>
              {widest[at]}
            </span>
          </td>
        ))}
      </tr>
    </tbody>
  )
})

/** The rows of a table. Those far from the window rest, and keep their place. */
export function TableRows({ groups, ...props }: TableRowsProps) {
  const { segments, heights, onDraw } = useSegments(groups)
  const bodies: ReactNode[] = []
  let resting: ReactNode[] = []
  let rests = 0
  // Closes the current run of resting segments into one table body, even an empty one, which is
  // then hidden. Its key is the number of the run.
  const endRest = () => {
    bodies.push(
      <tbody key={`rest ${rests}`} className="doc-rest" hidden={resting.length === 0}>
        <tr>
          <td colSpan={props.columns.length}>{resting}</td>
        </tr>
      </tbody>,
    )
    // A new array is needed, as the body just pushed still holds the old one.
    resting = []
    rests += 1
  }
  let wasDrawn = false
  // With segments resting, drawn, drawn, resting, the bodies are rest 0, two drawn ones and rest
  // 1. If the first segment is drawn too, rest 0 is still made, empty and hidden, so the rows
  // behind the window keep the key rest 1.
  for (const segment of segments) {
    const { key, isDrawn } = segment
    const given = { segment, onDraw, ...props }
    // What rests before and behind the window stays in its own place, or all of it would be made anew.
    if (isDrawn && !wasDrawn && groups.length > 1) endRest()
    if (isDrawn) bodies.push(<DrawnRows key={key} {...given} />)
    else resting.push(<RestingRows key={key} {...given} heights={heights} />)
    wasDrawn = isDrawn
  }
  // Whatever rests after the last drawn segment has not been closed by the loop.
  if (resting.length > 0) endRest()
  return (
    <>
      {groups.length > 1 && <Widths groups={groups} columns={props.columns} />}
      {bodies}
    </>
  )
}
