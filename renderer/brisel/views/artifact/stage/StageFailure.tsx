import { useTexts } from '../../../../lib/i18n'
import { EmptyState, PixelSprite } from '../../../../ui'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { useArtifactActions } from '../actions'
import '../viewer.css'

interface StageFailureProps {
  readonly artifact: ArtifactRecord
  readonly reason: string
}

/** Stands where the artifact would: why it doesn't, and the way to try again. */
export function StageFailure({ artifact, reason }: StageFailureProps) {
  const t = useTexts('artifacts')
  const { reload } = useArtifactActions(artifact)
  return (
    <output className="viewer-failed">
      <EmptyState
        icon={<PixelSprite name="wrench" size={36} />}
        title={reason}
        action={{ label: t('header.reloadPreview'), onClick: reload }}
      />
    </output>
  )
}
