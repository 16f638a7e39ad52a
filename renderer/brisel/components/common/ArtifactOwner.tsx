/*
 * Shows a person mark with a tooltip for an artifact when the authorship hook returns an owner,
 * and nothing otherwise. The short form draws only the icon and keeps the label in an unseen span;
 * the long form puts the label in a badge.
 */
import { Badge, Icon, Tooltip } from '../../../ui'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { useArtifactAuthorship } from '../../state/people/authorship'
import './common.css'

interface ArtifactOwnerProps {
  readonly artifact: ArtifactRecord
  /** Where there is only room for a mark. */
  readonly isShort?: boolean
}

/** Whose it is, if it is somebody else's. */
export function ArtifactOwner({ artifact, isShort = false }: ArtifactOwnerProps) {
  const owner = useArtifactAuthorship(artifact)
  // This return must stay below the hook call, since React needs the same hooks on each render.
  if (!owner) return null
  const icon = <Icon of="person" size={12} />
  return (
    <Tooltip content={isShort ? owner.label : owner.description}>
      {isShort ? (
        <span className="owner-mark">
          {icon}
          <span className="unseen">{owner.label}</span>
        </span>
      ) : (
        <Badge variant="muted" size="xs" icon={icon}>
          <span className="cut">{owner.label}</span>
        </Badge>
      )}
    </Tooltip>
  )
}
