/*
 * Shows one artifact in a pane beside the chat. A hook asks for a preview address for the
 * artifact's path and reports loading, ready or failed, and the pane draws a spinner, an iframe or
 * a callout to match. The header with its close button stays in all three states.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Callout, IconButton, Spinner } from '../../../ui'
import { mountArtifactPreview } from '../../api/artifacts'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'

export interface ArtifactPaneProps {
  readonly artifact: ArtifactRecord
  readonly onClose: () => void
}

type Preview =
  | { readonly state: 'loading' }
  | { readonly state: 'ready'; readonly url: string }
  | { readonly state: 'failed'; readonly reason: string }

function usePreview(path: string): Preview {
  // The path is stored with the result, so that a result can be matched to the artifact it was
  // made for.
  const [preview, setPreview] = useState<Preview & { readonly path?: string }>({ state: 'loading' })
  useEffect(() => {
    // Belongs to this run of the effect. Once the path changes or the pane goes, the cleanup sets
    // it to false, and an answer that comes later is dropped.
    let isCurrent = true
    const show = (next: Preview) => isCurrent && setPreview({ ...next, path })
    mountArtifactPreview(path).then(
      ({ url, launchError }) =>
        show(url ? { state: 'ready', url } : { state: 'failed', reason: launchError }),
      (error: unknown) =>
        show({ state: 'failed', reason: error instanceof Error ? error.message : '' }),
    )
    return () => {
      isCurrent = false
    }
  }, [path])
  // When the path changes, the first draw happens before the effect has run and still holds the
  // old preview. Comparing paths shows the spinner there instead of the earlier artifact under the
  // new title.
  return preview.path === path ? preview : { state: 'loading' }
}

/** Shows what the agent made beside the conversation. The page in it can reach nothing of the app. */
export function ArtifactPane({ artifact, onClose }: ArtifactPaneProps) {
  const t = useTexts('chat')
  const shell = useTexts('shell')
  const path = artifact.path ?? ''
  const title = artifact.title ?? t('chatView.artifactCard.fallbackTitle')
  const preview = usePreview(path)
  // The sandbox allows scripts but not the same origin, so the browser gives the page an opaque
  // origin apart from the app's.
  return (
    <aside className="artifact-pane" aria-label={title}>
      <header className="chat-head">
        <h2 className="crumb-now cut grow" title={title}>
          {title}
        </h2>
        {host.isDesktop && (
          <IconButton
            of="externalLink"
            size="sm"
            label={t('chatView.artifactCard.openInDefaultApp')}
            onClick={() => void host.openPath(path)}
          />
        )}
        <IconButton of="close" size="sm" label={shell('ui.modal.close')} onClick={onClose} />
      </header>
      {preview.state === 'loading' && (
        <div className="artifact-pane-wait">
          <Spinner />
        </div>
      )}
      {preview.state === 'failed' && (
        <Callout variant="danger" title={t('chatView.artifactCard.couldNotOpen')}>
          {preview.reason}
        </Callout>
      )}
      {preview.state === 'ready' && (
        <iframe src={preview.url} title={title} sandbox="allow-scripts" />
      )}
    </aside>
  )
}
