/*
 * Lets the reader open a page from an earlier revision within the conversation. The button only
 * toggles; OldVersion is mounted while open, so nothing is fetched before the first click. It then
 * loads the revision, the page memory and the storage script, joins script and revision into one
 * document and shows that in a frame marked as only shown.
 */
import { useState } from 'react'
import { putFirstInHead } from '../../../../../shared/web-page/first-in-head'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { Button, Spinner } from '../../../../ui'
import { getArtifactRevision } from '../../../api/artifact-workspace'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { loadStorageScript } from '../../../lib/artifacts/storage-script'
import { openPageMemory } from '../../../state/artifacts/page-memory'
import { inlineDraftAssets } from '../../../state/artifacts/inline-draft'
import { createPagePort } from '../../artifact/page-port'
import { PageFrame } from '../../artifact/PageFrame'
import { useLoad } from '../../common/use-load'
import './artifact-card.css'

interface VersionPreviewProps {
  readonly artifact: ArtifactRecord
  readonly revisionId: string
  readonly title: string
}

/** A small app as it was before it was changed further down. */
export function VersionPreview(props: VersionPreviewProps) {
  const t = useTexts('chat')
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button variant="subtle" size="sm" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        {t(`chatView.artifactCard.${isOpen ? 'hideVersionPreview' : 'previewThisVersion'}`)}
      </Button>
      {isOpen && <OldVersion {...props} />}
    </>
  )
}

/**
 * Reads the three parts side by side; if one of them fails, the whole load fails.
 */
async function readVersion(artifact: ArtifactRecord, revisionId: string) {
  const [revision, memory, script] = await Promise.all([
    getArtifactRevision(artifact, revisionId),
    openPageMemory(artifact),
    loadStorageScript(),
  ])
  // Null, not undefined: OldVersion takes undefined without an error for still loading and would
  // go on spinning, while null brings up the failure text.
  if (!revision?.content) return null
  const html = await inlineDraftAssets(revision.content, artifact.draftUrl ?? '')
  // The script goes first in the head so that it has run before the page's own scripts use
  // storage.
  return { document: putFirstInHead(html, `<script>${script}</script>`), memory }
}

function OldVersion({ artifact, revisionId, title }: VersionPreviewProps) {
  const t = useTexts('artifacts')
  const [port] = useState(createPagePort)
  const { value: page, error } = useLoad(revisionId, '', () => readVersion(artifact, revisionId))
  return (
    <div className="artifact-inline-preview is-old">
      {page ? (
        // What an old version writes may not be what the new one reads.
        <PageFrame url="" {...page} title={title} port={port} isEmbedded isOnlyShown />
      ) : page === undefined && error === undefined ? (
        <Spinner />
      ) : (
        <p role="alert">{messageOf(error, t('viewer.loadFailed'))}</p>
      )}
    </div>
  )
}
