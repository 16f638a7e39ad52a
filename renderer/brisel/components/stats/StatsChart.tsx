/*
 * Shows daily views on a canvas whose drawing code is imported on demand. Each change of the data
 * or the theme runs the effect again, which ends the previous chart and draws a new one with
 * colours read from the canvas element. A failed import is only logged, and the canvas stays
 * blank.
 */
import { useEffect, useRef } from 'react'
import { useTexts } from '../../../lib/i18n'
import { diagnostic } from '../../../../shared/diagnostics'
import { useThemeVersion } from '../markdown/charts/chart-theme'
import type { PublishStats } from '../../lib/sharing/stats'
import './stats.css'

/**
 * Custom properties come back as text that may have spaces around it, and as an empty string when
 * unset, which selects the fallback.
 */
const colourOf = (element: Element, name: string, fallback: string): string =>
  getComputedStyle(element).getPropertyValue(name).trim() || fallback

/** Views per day. What draws it comes with the first chart. */
export function StatsChart({ daily }: Pick<PublishStats, 'daily'>) {
  const t = useTexts('artifacts')
  const canvas = useRef<HTMLCanvasElement>(null)
  const theme = useThemeVersion()
  useEffect(() => {
    let end: (() => void) | null = null
    // The import may resolve after unmounting or after newer data arrived. Without this flag a
    // stale run would draw a chart that no cleanup could end.
    let isCurrent = true
    import('./draw-daily-chart').then(
      ({ drawDailyChart }) => {
        const { current } = canvas
        if (!isCurrent || !current) return
        end = drawDailyChart(current, daily, {
          bar: colourOf(current, '--accent', '#1F9CB0'),
          ink: colourOf(current, '--ink-4', '#9B9FA3'),
          line: colourOf(current, '--line', '#E4E4E1'),
        })
      },
      (error: unknown) => diagnostic('renderer.brisel.stats', 'WARNING', 'chart_not_drawn', error),
    )
    // Before the import resolves there is nothing to end, so clearing the flag does the work;
    // afterwards end removes the chart.
    return () => {
      isCurrent = false
      end?.()
    }
  }, [daily, theme])
  return (
    <div className="daily-chart">
      {/* oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- it is drawn, not loaded */}
      <canvas ref={canvas} role="img" aria-label={t('stats.chartLabel')} />
    </div>
  )
}
