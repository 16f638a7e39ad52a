/*
 * Shows a document in an aside with its title and a close button, and below that the page or the
 * reason why it failed. The record passed in goes through `useKnownArtifact` first, and title,
 * path and preview are all taken from what that returns.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { IconButton } from '../../../ui'
import { useArtifactPreview } from '../../components/artifact/artifact-preview'
import { createPagePort } from '../../components/artifact/page-port'
import { PageFrame } from '../../components/artifact/PageFrame'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { useKnownArtifact } from '../../state/data/artifacts'
import './document-page.css'

export interface DocumentPageProps {
  readonly artifact: ArtifactRecord
  readonly onClose: () => void
}

/** A document beside its task, as it reads. */
export function DocumentPage({ artifact, onClose }: DocumentPageProps) {
  const shell = useTexts('shell')
  const known = useKnownArtifact(artifact)
  // Made once for each mount, so the frame gets the same port at every render.
  const [port] = useState(createPagePort)
  const title = artifactTitle(known)
  const page = { path: known.htmlPath ?? '' }
  // The modification time goes along as a string, so a document written again under the same path
  // gives the hook a different value.
  const preview = useArtifactPreview(page, String(known.mtime))
  return (
    <aside className="document-page" aria-label={title}>
      <header className="screen-head">
        <h2 className="crumb-now cut grow" title={title}>
          {title}
        </h2>
        <IconButton of="close" size="sm" label={shell('ui.modal.close')} onClick={onClose} />
      </header>
      {preview.kind === 'page' && <PageFrame url={preview.url} title={title} port={port} />}
      {preview.kind === 'failed' && <p role="alert">{preview.reason}</p>}
    </aside>
  )
}
