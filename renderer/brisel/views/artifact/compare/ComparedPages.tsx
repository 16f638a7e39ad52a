/*
 * Shows two versions of a page in sandboxed frames and keeps both at the same change. The parent
 * sends 'goto' with an index into each frame; a frame sends 'step' back when somebody steps inside
 * it. That step goes up through `onStep`, returns as a new `place` and so reaches both frames. The
 * shared token ties the messages to this comparison.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { isRecord } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { onEvent } from '../../../../lib/page/on-event'
import { shortenChangeText } from '../../../lib/artifacts/change-steps'
import { FROM_COMPARISON, TO_COMPARISON } from '../../../lib/artifacts/comparison-navigator'
import type { PageComparison } from '../../../lib/artifacts/page-comparison'
import { handStateTo } from '../../../state/artifacts/inline-cache'
import { useSession } from '../session'
import { ComparedSides } from './ComparedSides'
import type { ChangePlace } from './use-compared'
import './compare.css'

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
  // Undefined when there are no changes, and then no excerpt is shown. A change with no text on
  // one side gets a placeholder there, so that the two sides still correspond.
  const change = pages.changes[place.index]
  const shared = { pages, token, place, onStep: props.onStep }
  return (
    <ComparedSides
      beforeLabel={beforeLabel}
      afterLabel={afterLabel}
      before={
        <ComparedPage
          {...shared}
          side="before"
          title={t('comparison.beforeFrame', { label: beforeLabel })}
          excerpt={change && (shortenChangeText(change.before) || t('comparison.noText'))}
        />
      }
      after={
        <ComparedPage
          {...shared}
          side="after"
          title={t('comparison.afterFrame', { label: afterLabel })}
          excerpt={change && (shortenChangeText(change.after) || t('comparison.noText'))}
        />
      }
    />
  )
}

interface ComparedPageProps extends Pick<
  ComparedPagesProps,
  'pages' | 'token' | 'place' | 'onStep'
> {
  readonly side: 'before' | 'after'
  readonly title: string
  readonly excerpt: string | undefined
}

function ComparedPage(props: ComparedPageProps) {
  const { pages, token, place, side, title, excerpt } = props
  const { artifact } = useSession().opened
  const frame = useRef<HTMLIFrameElement>(null)
  const goTo = () => {
    const change = pages.changes[place.index]
    // A change may exist on one side only, as with added text. The other frame is then sent
    // nothing and stays where it is.
    if (!(side === 'before' ? change?.inBefore : change?.inAfter)) return
    const message = { source: TO_COMPARISON, token, type: 'goto', index: place.index }
    // An inline page has no origin that could be named here.
    frame.current?.contentWindow?.postMessage(message, '*')
  }
  const goThere = useEffectEvent(goTo)
  // Depends on `place` as an object, not on its index. Stepping through a single change keeps
  // index 0, yet still sends the frame there again.
  useEffect(() => goThere(), [place])
  // Keys pressed inside a frame don't reach the parent window, so the frame reports them as
  // messages. Both sides listen on the same window; comparing the sender with the own frame keeps
  // one step from being counted twice.
  const hear = useEffectEvent(({ source, data }: MessageEvent<unknown>) => {
    if (source !== frame.current?.contentWindow || !isRecord(data)) return
    const { direction } = data
    if (data['source'] !== FROM_COMPARISON || data['token'] !== token) return
    // The direction comes from the page's side as unknown data, so only exactly 1 or -1 is passed
    // on.
    if (data['type'] === 'step' && (direction === 1 || direction === -1)) props.onStep(direction)
  })
  useEffect(() => onEvent(window, 'message', hear), [])
  return (
    <>
      {excerpt !== undefined && <p className="compare-excerpt">{excerpt}</p>}
      <iframe
        ref={frame}
        title={title}
        sandbox="allow-scripts"
        srcDoc={pages[side]}
        onLoad={() => {
          // The effect above can run before the page is there to hear it, so the position is sent
          // once more after loading. The artifact's state is handed over first.
          handStateTo(frame.current, artifact)
          goTo()
        }}
      />
    </>
  )
}
