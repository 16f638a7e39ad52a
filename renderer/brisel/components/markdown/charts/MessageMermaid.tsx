import { useCallback, useEffect, useId, useRef, useState } from 'react'
import { onAnswer } from '../../../../lib/on-answer'
import { withoutLooks } from '../../../../../shared/text/markup-tags'
import { diagnostic } from '../../../../../shared/diagnostics'
import { ChartError, ChartLoading } from './ChartBlockFrame'
import { readChartTheme, useThemeVersion } from './chart-theme'
import { DIAGRAM_LIMITS, withQuotedLabels } from './diagram-spec'
import { diagramStyles, diagramThemeVariables } from './diagram-theme'
import './charts.css'

const SCOPE = 'renderer.brisel.components.markdown.MessageMermaid'

/** What a diagram's own text must not change: its rights, its limits and the look of the page. */
const SECURE = [
  'secure',
  'securityLevel',
  'startOnLoad',
  'maxTextSize',
  'maxEdges',
  'suppressErrorRendering',
  'htmlLabels',
  'themeCSS',
]

let renders = 0

/** What was drawn lately. A diagram that comes back has its height at once, and pushes nothing. */
const known = new Map<string, string>()
const MOST_KNOWN = 30

const keyOf = (source: string, theme = readChartTheme()): string =>
  `${JSON.stringify(theme)}\n${source}`

function remember(key: string, svg: string): void {
  known.set(key, svg)
  if (known.size > MOST_KNOWN) known.delete(known.keys().next().value ?? '')
}

/** Of the size in which a diagram is drawn: its labels are then 12 pixels high. */
const SMALLEST = 0.75

/** A wide diagram shrinks to the column, but only as far as it can be read. From there on it scrolls. */
const withReadableLabels = (svg: string): string =>
  svg.replace(
    /max-width: ([\d.]+)px/,
    (whole, width: string) => `${whole}; min-width: ${Math.round(Number(width) * SMALLEST)}px`,
  )

/** Dates and names need so much. What is narrower shows a part, and scrolls. */
const NARROWEST_PLAN = 560

async function renderDiagram(source: string, owner: string, width: number): Promise<string> {
  const theme = readChartTheme()
  const key = keyOf(source, theme)
  const before = known.get(key)
  if (before) return before
  renders += 1
  const id = `vekko-mermaid-${owner.replaceAll(/[^\w-]/g, '')}-${renders}`
  try {
    const { default: mermaid } = await import('mermaid')
    mermaid.initialize({
      startOnLoad: false,
      securityLevel: 'strict',
      secure: SECURE,
      theme: 'base',
      themeVariables: diagramThemeVariables(theme),
      fontFamily: theme.fontBody,
      htmlLabels: false,
      flowchart: { htmlLabels: false },
      gantt: { useWidth: Math.max(width, NARROWEST_PLAN) },
      themeCSS: diagramStyles(theme),
      maxTextSize: DIAGRAM_LIMITS.maxBytes,
    })
    const isRight = async (text: string) =>
      (await mermaid.parse(text, { suppressErrors: true })) !== false
    const mended = withQuotedLabels(source)
    const isMended = mended !== source && !(await isRight(source)) && (await isRight(mended))
    // Labels are drawn as plain words.
    const { svg } = await mermaid.render(id, withoutLooks(isMended ? mended : source))
    const readable = withReadableLabels(svg)
    remember(key, readable)
    return readable
  } finally {
    // The renderer leaves its sketch behind where it fails.
    document.getElementById(`d${id}`)?.remove()
  }
}

type Drawn = { readonly svg: string } | { readonly error: string }

export function MessageMermaid({ source }: { readonly source: string }) {
  const owner = useId()
  const width = useRef(0)
  const measure = useCallback((block: HTMLElement | null) => {
    width.current = block?.clientWidth ?? width.current
  }, [])
  const themeVersion = useThemeVersion()
  const [drawn, setDrawn] = useState<Drawn | null>(() => {
    const svg = known.get(keyOf(source))
    return svg === undefined ? null : { svg }
  })

  useEffect(() => {
    const showFailure = (error: unknown) => {
      diagnostic(SCOPE, 'ERROR', 'messagemermaid_render_error', error)
      setDrawn({ error: error instanceof Error ? error.message : String(error) })
    }
    return onAnswer(
      renderDiagram(source, owner, width.current),
      (svg) => setDrawn({ svg }),
      showFailure,
    )
  }, [source, owner, themeVersion])

  if (!drawn) return <ChartLoading ref={measure} />
  if ('error' in drawn) return <ChartError error={drawn.error} />
  return (
    <div
      ref={measure}
      className="vekko-mermaid-svg"
      dangerouslySetInnerHTML={{ __html: drawn.svg }}
    />
  )
}
