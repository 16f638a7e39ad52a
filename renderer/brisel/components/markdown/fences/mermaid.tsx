import { useMemo } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { ChartBlockFrame, ChartError, ChartLoading } from '../charts/ChartBlockFrame'
import { parseDiagramSpec } from '../charts/diagram-spec'
import { MessageMermaid } from '../charts/MessageMermaid'
import { SourceCodeBlock } from '../code/CodeBlock'
import type { Fence, FenceProps } from '.'

function DiagramFence({ text, complete }: FenceProps) {
  const t = useTexts('chat')
  const spec = useMemo(() => (complete ? parseDiagramSpec(text, t) : null), [complete, text, t])
  return (
    <ChartBlockFrame
      kind="mermaid"
      label={t('markdown.chart.diagramLabel')}
      source={<SourceCodeBlock text={text} lang="plaintext" />}
    >
      {!spec && <ChartLoading />}
      {spec?.error !== undefined && <ChartError error={spec.error} />}
      {spec && 'source' in spec && <MessageMermaid source={spec.source} />}
    </ChartBlockFrame>
  )
}

export const fence: Fence = { names: ['mermaid'], group: 'charts', Block: DiagramFence }
