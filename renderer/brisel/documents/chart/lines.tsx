import type { DocSeries } from '../../../../shared/documents/document'
import type { Plot } from './columns'
import { seriesColor } from './drawing'

interface LinesProps {
  readonly plot: Plot
  readonly labels: readonly string[]
  readonly series: readonly DocSeries[]
  readonly hover: number | null
  /** Where an area is filled down to; none for lines. */
  readonly baseline?: number
}

interface Point {
  readonly index: number
  readonly x: number
  readonly y: number
}

/** A missing value breaks the line. */
function runsOf(plot: Plot, labels: readonly string[], { values }: DocSeries) {
  const runs: Point[][] = [[]]
  for (const index of labels.keys()) {
    const value = values[index]
    if (value === null || value === undefined) runs.push([])
    else runs.at(-1)?.push({ index, x: plot.centre(index), y: plot.y(value) })
  }
  return runs.filter((run) => run.length > 0)
}

const MOST_DOTS = 24

export function Lines({ plot, labels, series, hover, baseline }: LinesProps) {
  const isDotted = (index: number) =>
    labels.length <= MOST_DOTS || index === labels.length - 1 || index === hover
  return series.map((one, number) => {
    const color = seriesColor(number)
    const runs = runsOf(plot, labels, one)
    return (
      <g key={one.name}>
        {runs.map((run) => {
          const points = run.map(({ x, y }) => `${x},${y}`).join(' ')
          const [first, last] = [run[0], run.at(-1)]
          return (
            <g key={first?.index}>
              {baseline !== undefined && (
                <polygon
                  points={`${first?.x},${baseline} ${points} ${last?.x},${baseline}`}
                  fill={color}
                  opacity={0.1}
                />
              )}
              <polyline
                points={points}
                fill="none"
                stroke={color}
                strokeWidth={2}
                strokeLinejoin="round"
                strokeLinecap="round"
              />
            </g>
          )
        })}
        {runs
          .flat()
          .map(
            ({ index, x, y }) =>
              isDotted(index) && (
                <circle
                  key={index}
                  cx={x}
                  cy={y}
                  r={index === hover ? 5 : 4}
                  fill={color}
                  stroke="var(--chart-surface)"
                  strokeWidth={2}
                />
              ),
          )}
      </g>
    )
  })
}
