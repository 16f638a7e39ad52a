/*
 * Shows an artifact's icon and title inline, looked up by slug in the artifacts store. While the
 * slug is found it is a button that opens the artifact, otherwise plain text; it changes over when
 * the store does.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import { artifacts } from '../../state/data/artifacts'
import { ArtifactFileIcon } from './ArtifactFileIcon'
import { openBest } from './open-best'
import './artifact-ref-pill.css'

export interface ArtifactRefPillProps {
  readonly slug: string
  /** For one that is not there any more. */
  readonly fallbackTitle?: string
}

/**
 * Stands in for a missing record, so that the icon has a type to go by.
 */
const UNKNOWN = { type: 'html-app' }

/** Names an artifact within a text, and opens it. */
export function ArtifactRefPill({ slug, fallbackTitle = '' }: ArtifactRefPillProps) {
  const t = useTexts('artifacts')
  const artifact = useStore(artifacts).find((one) => one.slug === slug)
  // An empty fallback title counts as none, and the slug is shown.
  const title = artifact ? artifactTitle(artifact) : fallbackTitle || slug
  const content = (
    <>
      <ArtifactFileIcon artifact={artifact ?? UNKNOWN} size={14} />
      <span className="cut">{title}</span>
    </>
  )
  if (!artifact) {
    return (
      <span className="artifact-ref-pill" title={slug}>
        {content}
      </span>
    )
  }
  return (
    <button
      type="button"
      className="artifact-ref-pill"
      title={slug}
      aria-label={t('refPill.open', { title })}
      onClick={() => openBest(artifact)}
    >
      {content}
    </button>
  )
}
