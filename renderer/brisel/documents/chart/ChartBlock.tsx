import { useRef } from 'react'
import { ChartArea, ChartBarStacked, ChartColumn, ChartLine, ChartPie } from 'lucide-react'
import type { DocChart, DocColumn, DocTab, DocTable } from '../../../../shared/documents/document'
import { createBlock, newDocId } from '../../../../shared/documents/new-block'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { formatList, useTexts } from '../../../lib/i18n'
import { saidOf } from '../../lib/records'
import { Icon, IconButton, type IconProps } from '../../../ui'
import { MenuButton } from '../table/MenuButton'
import { DocEditable } from '../text/DocEditable'
import { CartesianChart } from './CartesianChart'
import { defaultChartSource, resolveChartData, type ChartData } from './chart-data'
import { ChartLegend } from './ChartLegend'
import { DonutChart } from './DonutChart'
import { useChartWidth } from './drawing'
import { parseUnit } from '../../../../shared/documents/chart/numbers'
import { figuresOf } from '../../../../shared/documents/chart/table'
import '../floating/floating.css'
import './chart.css'

const CHART_KINDS = [
  ['bar', ChartColumn],
  ['hbar', 'chartColumn'],
  ['stacked', ChartBarStacked],
  ['line', ChartLine],
  ['area', ChartArea],
  ['donut', ChartPie],
] as const satisfies readonly (readonly [string, IconProps['of']])[]

/** The frame around the drawing, left and right. */
const FRAME_PX = 32

interface ChartBlockProps {
  readonly block: DocChart
  readonly tab: DocTab
  readonly editable: boolean
  readonly onOps: (ops: readonly DocOp[]) => unknown
  readonly onShowTable: (tableId: string) => void
}

/** Puts the numbers of a chart into a table above it, from which it draws then. */
export function tableFromChart(chart: DocChart, { labels, series }: ChartData): readonly DocOp[] {
  const x = saidOf('Label')
  const columns: readonly DocColumn[] = [
    { id: newDocId('c_'), name: x, kind: 'text' },
    ...series.map(({ name }) => ({ id: newDocId('c_'), name, kind: 'number' as const })),
  ]
  const rows = labels.map((label, at) => ({
    id: newDocId('r_'),
    cells: Object.fromEntries(
      columns.map(({ id }, place) => {
        const value = place === 0 ? label : (series[place - 1]?.values[at] ?? '')
        return [id, String(value)]
      }),
    ),
  }))
  const table = createBlock<'table'>('table', { columns, rows })
  const source = { table: table.id, x, y: series.map(({ name }) => name) }
  return [
    { op: 'insert', position: { before: chart.id }, blocks: [table] },
    { op: 'update', id: chart.id, set: { source } },
  ]
}

interface ChartPartProps extends ChartBlockProps {
  readonly data: ChartData
}

function ChartHead({ block, editable, onOps, onShowTable, data }: ChartPartProps) {
  const t = useTexts('docs')
  const { id, title } = block
  const { word } = parseUnit(block.unit)
  const facts = [word && t('chart.inUnit', { unit: word }), data.table && t('chart.followsTable')]
  const change = (set: object) => void onOps([{ op: 'update', id, set }])
  return (
    <div className="chart-head">
      <DocEditable
        className="chart-title"
        value={title}
        plain
        singleLine
        editable={editable}
        placeholder={t('chart.title')}
        ariaLabel={t('chart.title')}
        onCommit={(text) => change({ title: text })}
      />
      <p className="chart-facts">{facts.filter(Boolean).join(' · ')}</p>
      {editable && (
        <div className="chart-tools">
          {CHART_KINDS.map(([kind, icon]) => (
            <IconButton
              key={kind}
              of={icon}
              size="sm"
              className={kind === 'hbar' ? 'is-turned' : undefined}
              label={t(`chart.kind.${kind}`)}
              aria-pressed={kind === block.chart}
              onClick={() => change({ chart: kind })}
            />
          ))}
          <span className="format-line" />
          <IconButton
            of="table"
            size="sm"
            label={t(data.table ? 'chart.showTable' : 'chart.makeTable')}
            onClick={() =>
              data.table ? onShowTable(data.table.id) : void onOps(tableFromChart(block, data))
            }
          />
        </div>
      )}
    </div>
  )
}

function EmptyChart({ block, tab, editable, onOps, data }: ChartPartProps) {
  const t = useTexts('docs')
  const tables = tab.blocks.filter((one): one is DocTable => one.type === 'table')
  const words = () => {
    if (data.missing === 'table') return t('chart.tableGone')
    return data.missing === 'x'
      ? t('chart.noColumn', { column: block.source?.x ?? '' })
      : t('chart.noNumbers')
  }
  return (
    <div className="chart-empty">
      {words()}
      {editable && data.missing && tables.length > 0 && (
        <MenuButton
          className="btn sm"
          label={t('chart.useTable')}
          menuLabel={t('chart.drawFrom')}
          items={() =>
            tables.map((table, at) => ({
              key: table.id,
              label: t('chart.tableOption', {
                number: at + 1,
                columns: formatList(table.columns.slice(0, 4).map(({ name }) => name)),
              }),
              onClick: () => {
                const source = defaultChartSource(table)
                void onOps([{ op: 'update', id: block.id, set: { source } }])
              },
            }))
          }
        >
          <Icon of="table" size={14} />
          {t('chart.useTable')}
        </MenuButton>
      )}
    </div>
  )
}

/** A chart of numbers that are its own, or stand in a table of the same tab. */
export function ChartBlock(props: ChartBlockProps) {
  const { block, tab } = props
  const t = useTexts('docs')
  const frame = useRef<HTMLElement>(null)
  const width = useChartWidth(frame)
  const data = resolveChartData(block, tab)
  const { chart: kind, unit, title, caption } = block
  const figures = figuresOf(data, unit)
  return (
    <figure ref={frame} className="doc-chart" aria-label={title || t('chart.label')}>
      <ChartHead {...props} data={data} />
      {!figures && <EmptyChart {...props} data={data} />}
      {figures && kind === 'donut' && (
        <DonutChart {...figures} title={title} unit={unit} width={width} />
      )}
      {figures && kind !== 'donut' && (
        <>
          <ChartLegend series={figures.series} line={kind === 'line' || kind === 'area'} />
          <CartesianChart {...figures} {...{ kind, title, unit }} width={width - FRAME_PX} />
        </>
      )}
      {caption && <figcaption className="chart-caption">{caption}</figcaption>}
    </figure>
  )
}
