import { memo, useCallback, useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { cellText } from '../../../../shared/documents/cells'
import type { DocColumn } from '../../../../shared/documents/document'
import { cx } from '../../../ui'
import { watchPart } from '../near/near-parts'
import { inlinePlainText } from '../text/inline'
import type { RowGroup } from './row-groups'
import { TableRow, type TableActions } from './TableRow'
import './table.css'

const ROW_PX = 33

interface TableRowsProps {
  readonly groups: readonly RowGroup[]
  readonly columns: readonly DocColumn[]
  readonly editable: boolean
  readonly actions: TableActions
}

type DrawGroup = (key: string, isDrawn: boolean, height?: number) => void

interface GroupProps extends Omit<TableRowsProps, 'groups'> {
  readonly group: RowGroup
  readonly onDraw: DrawGroup
}

const DrawnRows = memo(function DrawnRows({ group, onDraw, ...props }: GroupProps) {
  const body = useRef<HTMLTableSectionElement>(null)
  const { key, rows, start } = group
  useLayoutEffect(() => {
    if (!body.current) return undefined
    return watchPart(body.current, (isDrawn, height) => onDraw(key, isDrawn, height), true)
  }, [key, onDraw])
  return (
    <tbody ref={body}>
      {rows.map((row, at) => (
        <TableRow key={row.id} row={row} index={start + at} {...props} />
      ))}
    </tbody>
  )
})

interface RestingRowsProps extends Pick<GroupProps, 'group' | 'columns' | 'onDraw'> {
  readonly height?: number
}

/** The bare words of rows, a line each, where the browser's search finds them. */
const RestingRows = memo(function RestingRows(props: RestingRowsProps) {
  const { group, columns, onDraw, height } = props
  const box = useRef<HTMLDivElement>(null)
  const { key, rows } = group
  useLayoutEffect(() => {
    if (!box.current) return undefined
    return watchPart(box.current, (isDrawn) => onDraw(key, isDrawn))
  }, [key, onDraw])
  const lines = rows.map(({ cells }) => columns.map(({ id }) => cellText(cells, id)).join('  '))
  return (
    <div
      ref={box}
      className="doc-resting-rows"
      data-resting
      data-group={key}
      style={{ height: height ?? rows.length * ROW_PX }}
    >
      {lines.join('\n')}
    </div>
  )
})

/** The widest texts of all columns: these keep their widths, whichever rows are drawn. */
const Widths = memo(function Widths({
  groups,
  columns,
}: Pick<TableRowsProps, 'groups' | 'columns'>) {
  const widest = columns.map(({ id }) => {
    let longest = ''
    for (const { rows } of groups) {
      for (const { cells } of rows) {
        const text = cellText(cells, id)
        if (text.length > longest.length) longest = text
      }
    }
    return inlinePlainText(longest)
  })
  return (
    <tbody className="doc-widths" aria-hidden="true">
      <tr>
        {columns.map(({ id, kind }, at) => (
          <td key={id} className={cx(kind === 'number' && 'is-number')}>
            <span className={cx('doc-cell', kind === 'status' && 'doc-status')}>{widest[at]}</span>
          </td>
        ))}
      </tr>
    </tbody>
  )
})

/** The rows of a table. Those far from the window rest, and keep their place. */
export function TableRows({ groups, ...props }: TableRowsProps) {
  const [drawn, setDrawn] = useState<ReadonlySet<string>>(
    () => new Set(groups[0] && [groups[0].key]),
  )
  const [heights] = useState(() => new Map<string, number>())
  const onDraw = useCallback<DrawGroup>(
    (key, isDrawn, height) => {
      if (height !== undefined) heights.set(key, height)
      setDrawn((before) => {
        const next = new Set(before)
        if (isDrawn) next.add(key)
        else next.delete(key)
        return next
      })
    },
    [heights],
  )
  const bodies: ReactNode[] = []
  let resting: ReactNode[] = []
  let runs = 0
  const endRest = () => {
    if (resting.length > 0) {
      bodies.push(
        <tbody key={`rest ${runs}`}>
          <tr className="doc-rest">
            <td colSpan={props.columns.length}>{resting}</td>
          </tr>
        </tbody>,
      )
    }
    resting = []
  }
  let wasDrawn = false
  for (const group of groups) {
    const { key } = group
    const isDrawn = drawn.has(key)
    if (isDrawn) {
      endRest()
      bodies.push(<DrawnRows key={key} group={group} onDraw={onDraw} {...props} />)
    } else {
      if (wasDrawn) runs += 1
      resting.push(
        <RestingRows
          key={key}
          group={group}
          columns={props.columns}
          onDraw={onDraw}
          height={heights.get(key)}
        />,
      )
    }
    wasDrawn = isDrawn
  }
  endRest()
  return (
    <>
      {groups.length > 1 && <Widths groups={groups} columns={props.columns} />}
      {bodies}
    </>
  )
}
