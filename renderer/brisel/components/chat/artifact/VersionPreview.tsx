import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { Button, Spinner } from '../../../../ui'
import { getArtifactRevision } from '../../../api/artifact-workspace'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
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

async function readVersion(artifact: ArtifactRecord, revisionId: string): Promise<string | null> {
  const revision = await getArtifactRevision(artifact, revisionId)
  return revision?.content ? inlineDraftAssets(revision.content, artifact.draftUrl ?? '') : null
}

function OldVersion({ artifact, revisionId, title }: VersionPreviewProps) {
  const t = useTexts('artifacts')
  const [port] = useState(createPagePort)
  const { value: page, error } = useLoad(revisionId, '', () => readVersion(artifact, revisionId))
  return (
    <div className="artifact-inline-preview is-old">
      {page ? (
        <PageFrame url="" document={page} title={title} port={port} isEmbedded />
      ) : page === undefined && error === undefined ? (
        <Spinner />
      ) : (
        <p role="alert">{messageOf(error, t('viewer.loadFailed'))}</p>
      )}
    </div>
  )
}
