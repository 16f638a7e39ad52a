import { useEffect, useRef, useState } from 'react'
import type { Chart, ChartConfiguration, LegendItem } from 'chart.js'
import { diagnostic } from '../../../../../shared/diagnostics'
import { asText, isRecord, type JsonRecord } from '../../../../../shared/json'
import { currentUiLocale, useTexts } from '../../../../lib/i18n'
import { ChartError } from './ChartBlockFrame'
import { readChartTheme, themeChartConfig, useThemeVersion } from './chart-theme'
import './charts.css'

const SCOPE = 'renderer.brisel.components.markdown.MessageChart'

/** Without the line of what it stands for, its square is as large for lines as for slices. */
const LEGEND = {
  boxWidth: 10,
  boxHeight: 10,
  filter: (item: LegendItem) => {
    item.lineWidth = 0
    return true
  },
  // As they are listed, whichever is drawn on top.
  sort: (a: LegendItem, b: LegendItem) => (a.datasetIndex ?? 0) - (b.datasetIndex ?? 0),
}

async function drawChart(
  canvas: HTMLCanvasElement,
  config: JsonRecord,
  isWanted: () => boolean,
): Promise<Chart | null> {
  const { Chart: ChartOn, registerables } = await import('chart.js')
  if (!isWanted()) return null
  ChartOn.register(...registerables)
  const theme = readChartTheme()
  ChartOn.defaults.locale = currentUiLocale()
  ChartOn.defaults.color = theme.ink2
  ChartOn.defaults.borderColor = theme.line
  ChartOn.defaults.font.family = theme.fontBody
  Object.assign(ChartOn.defaults.plugins.legend.labels, LEGEND)
  // A few lines are enough to read a height by.
  ChartOn.defaults.set('scales.linear', { ticks: { maxTicksLimit: 5 } })
  ChartOn.defaults.set('scales.radialLinear', { ticks: { backdropColor: theme.surface2 } })
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) ChartOn.defaults.animation = false
  // What the chart library cannot draw it refuses with an error.
  return new ChartOn(canvas, themeChartConfig(config, theme) as unknown as ChartConfiguration)
}

function titleOf({ options }: JsonRecord): string {
  const plugins = isRecord(options) ? options['plugins'] : undefined
  const title = isRecord(plugins) ? plugins['title'] : undefined
  const text = isRecord(title) ? title['text'] : undefined
  return asText(text)
}

export function MessageChart({ config }: { readonly config: JsonRecord }) {
  const t = useTexts('chat')
  const canvas = useRef<HTMLCanvasElement>(null)
  const themeVersion = useThemeVersion()
  const [failure, setFailure] = useState<{ config: JsonRecord; message: string } | null>(null)

  useEffect(() => {
    let isWanted = true
    let chart: Chart | null = null
    const draw = async (): Promise<void> => {
      if (!canvas.current) return
      try {
        chart = await drawChart(canvas.current, config, () => isWanted)
      } catch (error) {
        diagnostic(SCOPE, 'ERROR', 'messagechart_render_error', error)
        const message = error instanceof Error ? error.message : String(error)
        if (isWanted) setFailure({ config, message })
      }
    }
    void draw()
    return () => {
      isWanted = false
      chart?.destroy()
    }
  }, [config, themeVersion])

  if (failure?.config === config) return <ChartError error={failure.message} />
  return (
    <div className="vekko-chart-canvas">
      <canvas
        ref={canvas}
        // A drawn canvas is a picture, and no other element can be drawn on.
        // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role
        role="img"
        aria-label={titleOf(config) || t('markdown.chart.chartLabel')}
      />
    </div>
  )
}
