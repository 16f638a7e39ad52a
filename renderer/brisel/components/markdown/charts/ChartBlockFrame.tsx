/*
 * Frames a chart or diagram drawn from a fence, and offers the two states that can stand in its
 * place: waiting and failed. The frame keeps one piece of state, whether the source is open, and
 * the drawing stays mounted while that changes. The export buttons carry no handler of their own
 * and only name their task in a data attribute, so the frame needs to know nothing of how a
 * picture is copied or saved.
 */
import { useState, type ReactNode, type RefCallback } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Icon, Spinner } from '../../../../ui'
import { CopyFaces } from '../code/CodeBlock'
import '../code/code.css'
import './charts.css'

export interface ChartBlockFrameProps {
  readonly kind: 'chartjs' | 'mermaid'
  readonly label: string
  /**
   * Mounted only while it is open, so state held inside it is lost when it is hidden.
   */
  readonly source: ReactNode
  readonly children: ReactNode
}

/** Frames what a fence drew, with its source a press away. */
export function ChartBlockFrame({ kind, label, source, children }: ChartBlockFrameProps) {
  const t = useTexts('chat')
  const [showsSource, setShowsSource] = useState(false)
  // Tells what the next press does. The button shows just an icon, so this is both its accessible
  // name and its tooltip.
  const toggle = t(showsSource ? 'markdown.chart.hideSource' : 'markdown.chart.showSource')
  return (
    <div className="vekko-code-block vekko-chart-block" data-chart-block={kind}>
      <div className="vekko-code-block-header">
        <span className="vekko-code-block-lang">{label}</span>
        <div className="vekko-chart-block-actions">
          <ChartActionButton
            action="copy-image"
            icon="copy"
            label={t('markdown.chart.copyImage')}
          />
          <ChartActionButton
            action="download-png"
            icon="download"
            label={t('markdown.chart.downloadPng')}
          />
          <button
            type="button"
            className="vekko-code-block-copy"
            aria-expanded={showsSource}
            aria-label={toggle}
            title={toggle}
            onClick={() => setShowsSource(!showsSource)}
          >
            <Icon of="code" size={14} />
          </button>
        </div>
      </div>
      <div className="vekko-chart-block-body">{children}</div>
      {showsSource && <div className="vekko-chart-block-source">{source}</div>}
    </div>
  )
}

interface ChartActionButtonProps {
  readonly action: 'copy-image' | 'download-png'
  readonly icon: 'copy' | 'download'
  readonly label: string
}

/** The answer around it handles the press. */
const ChartActionButton = ({ action, icon, label }: ChartActionButtonProps) => (
  <button
    type="button"
    className="vekko-code-block-copy vekko-chart-block-export"
    data-chart-action={action}
    aria-label={label}
    title={label}
  >
    <CopyFaces icon={<Icon of={icon} size={14} />} label={label} />
  </button>
)

interface ChartLoadingProps {
  /**
   * In pixels: the place kept free until there is a drawing.
   */
  readonly height?: number
  /**
   * MessageMermaid measures the column through this. React sets refs before it runs effects, so
   * the width is known when drawing starts.
   */
  readonly ref?: RefCallback<HTMLElement>
}

export function ChartLoading({ height = 280, ref }: ChartLoadingProps) {
  const t = useTexts('chat')
  return (
    <output
      ref={ref}
      className="vekko-chart-loading"
      aria-busy="true"
      data-testid="chart-loading"
      style={{ height }}
    >
      <Spinner />
      <span className="unseen">{t('markdown.chart.loading')}</span>
    </output>
  )
}

export function ChartError({ error }: { readonly error: string }) {
  const t = useTexts('chat')
  return (
    <div role="alert" className="vekko-chart-error">
      <p>{t('markdown.chart.error', { error })}</p>
    </div>
  )
}
