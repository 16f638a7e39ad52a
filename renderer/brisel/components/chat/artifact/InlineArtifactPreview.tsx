/*
 * Shows an artifact's page inside the conversation and listens to it through one port. Messages
 * from that port feed three things: the problems drawn with the frame and noted in the store, the
 * reader's place handed to onView, and the height of the box. The frame is mounted only while the
 * box is near, yet the box keeps its last height without it, so the conversation around it does
 * not jump.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { ViewRecord } from '../../../../../shared/web-page/preview-view'
import { onEvent } from '../../../../lib/page/on-event'
import { useIsNear } from '../../../../lib/page/use-is-near'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { problemsAfter, type PageProblem } from '../../../lib/artifacts/page-problems'
import { parseViewRecord } from '../../../lib/artifacts/view-record'
import { notePageProblems } from '../../../state/store/page-problems'
import { shownTask } from '../../../state/store/shown-conversation'
import { reloadArtifacts, useKnownArtifact } from '../../../state/data/artifacts'
import { useArtifactPreview } from '../../artifact/artifact-preview'
import { createPagePort } from '../../artifact/page-port'
import { PageProblems } from '../../artifact/PageProblems'
import { useInlineState } from '../../artifact/use-inline-state'
import { PageFrame } from '../../artifact/PageFrame'
import './artifact-card.css'

const LEAST_HEIGHT = 160
const MOST_HEIGHT = 640
/** What a page says of itself beyond this cannot be true. */
const MOST_CONTENT = 100_000

interface InlineArtifactPreviewProps {
  readonly artifact: ArtifactRecord
  readonly title: string
  /** Where its reader is. Null while the page begins. */
  readonly onView: (view: ViewRecord | null) => void
}

/** A small app of the agent, at work within the conversation. */
export function InlineArtifactPreview(props: InlineArtifactPreviewProps) {
  const { artifact, title, onView } = props
  const [box, isNear] = useIsNear<HTMLDivElement>()
  const [height, setHeight] = useState(LEAST_HEIGHT)
  // The initialiser is passed, not called, so one port lives as long as the component and the
  // listener below stays on it.
  const [port] = useState(createPagePort)
  const [problems, setProblems] = useState<readonly PageProblem[]>([])
  const known = useKnownArtifact(artifact)
  useInlineState(known, port, shownTask()?.id ?? null)
  const preview = useArtifactPreview(known, { version: String(known.mtime ?? 0) }, isNear)
  useEffect(
    // Whoever comes back may have changed the file in another program.
    () => (isNear ? onEvent(window, 'focus', () => void reloadArtifacts()) : undefined),
    [isNear],
  )
  // An effect event, so it reads the current title and id while the listener below need not be set
  // up again when they change.
  const take = useEffectEvent((found: readonly PageProblem[]) => {
    setProblems(found)
    notePageProblems(shownTask()?.id ?? null, known.id ?? '', { title, problems: found })
  })
  useEffect(() => {
    // Starts empty with each subscription, so an onView that changed identity on every render
    // would begin the gathering anew each time; callers should pass a stable one.
    let found: readonly PageProblem[] = []
    return port.listen((message) => {
      const now = problemsAfter(found, message)
      // The same list back means nothing new, so neither state nor store is touched.
      if (now !== found) take(now)
      found = now
      const { type, content } = message
      if (type === 'document-start') onView(null)
      const view = parseViewRecord(message)
      if (view) onView(view)
      if (type !== 'size' || typeof content !== 'number') return
      if (!(content > 0 && content <= MOST_CONTENT)) return
      // A content height of 300.2 gives 301 pixels, 90 gives 160 and 2000 gives 640.
      setHeight(Math.min(MOST_HEIGHT, Math.max(LEAST_HEIGHT, Math.ceil(content))))
    })
  }, [port, onView])
  return (
    <div
      ref={box}
      className="artifact-inline-preview"
      data-testid="artifact-inline-preview"
      style={{ height }}
    >
      {preview.kind === 'page' && isNear && (
        <PageFrame {...preview} title={title} port={port} isEmbedded />
      )}
      <div className="artifact-inline-problems">
        <PageProblems problems={problems} />
      </div>
      {preview.kind === 'failed' && <p role="alert">{preview.reason}</p>}
    </div>
  )
}
