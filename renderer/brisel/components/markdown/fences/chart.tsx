/*
 * Draws the two chart fences of an answer. Both wait for the complete text; then a full
 * specification is parsed and shown as a chart or an error, while the short form ends in an error
 * that says why it is not drawn.
 */
import { useMemo } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { ChartBlockFrame, ChartError, ChartLoading } from '../charts/ChartBlockFrame'
import { chartIntentError, parseChartSpec } from '../charts/chart-spec'
import { MessageChart } from '../charts/MessageChart'
import { SourceCodeBlock } from '../code/CodeBlock'
import type { Fence, FenceProps } from '.'

function ChartFence({ name, text, complete }: FenceProps) {
  const t = useTexts('chat')
  if (name !== 'chart') return <ChartJsFence text={text} complete={complete} />
  return complete ? <ChartError error={chartIntentError(text, t)} /> : <ChartLoading />
}

/** Half a chart is no error: it is read once the answer is complete. */
function ChartJsFence({ text, complete }: Pick<FenceProps, 'text' | 'complete'>) {
  const t = useTexts('chat')
  // Null means still being written, which is different from a parsed spec with an error. The memo
  // spares a new parse, and a new config object, on redraws with the same text.
  const spec = useMemo(() => (complete ? parseChartSpec(text, t) : null), [complete, text, t])
  return (
    <ChartBlockFrame
      kind="chartjs"
      label={t('markdown.chart.chartLabel')}
      source={<SourceCodeBlock text={text} lang="json" />}
    >
      {!spec && <ChartLoading />}
      {spec?.error !== undefined && <ChartError error={spec.error} />}
      {spec && 'config' in spec && <MessageChart config={spec.config} />}
    </ChartBlockFrame>
  )
}

export const fence: Fence = { names: ['chart', 'chartjs'], group: 'charts', Block: ChartFence }
