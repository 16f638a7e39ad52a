import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { isRecord } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { onEvent } from '../../../../lib/page/on-event'
import { SegmentedControl } from '../../../../ui'
import { shortenChangeText } from '../../../lib/artifacts/change-steps'
import { FROM_COMPARISON, TO_COMPARISON } from '../../../lib/artifacts/comparison-navigator'
import type { PageComparison } from '../../../lib/artifacts/page-comparison'
import type { ChangePlace } from './use-compared'
import './compare.css'

type Side = 'before' | 'after'

interface ComparedPagesProps {
  readonly pages: PageComparison
  readonly token: string
  readonly place: ChangePlace
  readonly beforeLabel: string
  readonly afterLabel: string
  readonly onStep: (by: -1 | 1) => void
}

/** Both versions as pages, with their changes marked. */
export function ComparedPages(props: ComparedPagesProps) {
  const { pages, token, place, beforeLabel, afterLabel } = props
  const t = useTexts('artifacts')
  // Only where there is no room for both.
  const [side, setSide] = useState<Side>('after')
  const change = pages.changes[place.index]
  const shared = { pages, token, place, onStep: props.onStep }
  return (
    <>
      <div className="compare-sides">
        <SegmentedControl
          aria-label={t('comparison.side')}
          value={side}
          onValueChange={setSide}
          options={[
            { value: 'before', label: t('comparison.before') },
            { value: 'after', label: t('comparison.after') },
          ]}
        />
      </div>
      <div className="compare-grid" data-active-pane={side}>
        <ComparedPage
          {...shared}
          side="before"
          label={t('comparison.beforeLabel', { label: beforeLabel })}
          title={t('comparison.beforeFrame', { label: beforeLabel })}
          excerpt={change && (shortenChangeText(change.before) || t('comparison.noText'))}
        />
        <ComparedPage
          {...shared}
          side="after"
          label={t('comparison.afterLabel', { label: afterLabel })}
          title={t('comparison.afterFrame', { label: afterLabel })}
          excerpt={change && (shortenChangeText(change.after) || t('comparison.noText'))}
        />
      </div>
    </>
  )
}

interface ComparedPageProps extends Pick<
  ComparedPagesProps,
  'pages' | 'token' | 'place' | 'onStep'
> {
  readonly side: Side
  readonly label: string
  readonly title: string
  readonly excerpt: string | undefined
}

function ComparedPage(props: ComparedPageProps) {
  const { pages, token, place, side, label, title, excerpt } = props
  const frame = useRef<HTMLIFrameElement>(null)
  const goTo = () => {
    const change = pages.changes[place.index]
    if (!(side === 'before' ? change?.inBefore : change?.inAfter)) return
    const message = { source: TO_COMPARISON, token, type: 'goto', index: place.index }
    // An inline page has no origin that could be named here.
    frame.current?.contentWindow?.postMessage(message, '*')
  }
  const goThere = useEffectEvent(goTo)
  useEffect(() => goThere(), [place])
  const hear = useEffectEvent(({ source, data }: MessageEvent<unknown>) => {
    if (source !== frame.current?.contentWindow || !isRecord(data)) return
    const { direction } = data
    if (data['source'] !== FROM_COMPARISON || data['token'] !== token) return
    if (data['type'] === 'step' && (direction === 1 || direction === -1)) props.onStep(direction)
  })
  useEffect(() => onEvent(window, 'message', hear), [])
  return (
    <section data-comparison-pane={side}>
      <p className="compare-side">{label}</p>
      {excerpt !== undefined && <p className="compare-excerpt">{excerpt}</p>}
      <iframe
        ref={frame}
        title={title}
        sandbox="allow-scripts"
        srcDoc={pages[side]}
        onLoad={goTo}
      />
    </section>
  )
}
