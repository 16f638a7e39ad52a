import { useArtifactPreview } from '../../artifact/artifact-preview'
import { isImageArtifact, type ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { useAuthenticatedObjectUrl } from '../../../state/auth-files'
import type { ArtifactKind } from './artifact-card'
import './artifact-card.css'

/** A bar of the drawing, and how much ink it has. */
type Bar = readonly [x: number, y: number, width: number, height: number, ink?: 'strong' | 'faint']

const TEXT: readonly Bar[] = [
  [17, 8, 14, 3, 'strong'],
  [17, 15, 22, 2],
  [17, 19, 22, 2],
  [17, 23, 17, 2],
  [17, 29, 22, 2],
  [17, 33, 12, 2],
]
const TABLE: readonly Bar[] = [
  [8, 8, 10, 2, 'strong'],
  [24, 8, 8, 2, 'strong'],
  [40, 8, 8, 2, 'strong'],
  ...[14, 19, 29, 34].flatMap((y): readonly Bar[] => [
    [8, y, 12, 2],
    [26, y, 6, 2],
    [42, y, 6, 2],
  ]),
  [0, 22, 56, 5, 'faint'],
  [8, 23.5, 12, 2, 'strong'],
  [42, 23.5, 6, 2, 'strong'],
]

/** What each kind looks like from afar. */
const DRAWINGS: Readonly<Record<ArtifactKind, readonly Bar[]>> = {
  page: [
    [30, 12, 36, 36, 'faint'],
    [7, 6, 8, 2],
    [7, 13, 22, 4, 'strong'],
    [7, 19, 17, 4, 'strong'],
    [7, 28, 14, 2],
    [7, 32, 10, 2],
  ],
  app: [
    [7, 7, 18, 4, 'strong'],
    ...[16, 23, 30].flatMap((y): readonly Bar[] => [
      [7, y, 24, 3],
      [44, y - 0.5, 4, 4, 'strong'],
    ]),
  ],
  slides: [
    [32, 17, 18, 18, 'faint'],
    [7, 9, 20, 4, 'strong'],
    [7, 16, 14, 4, 'strong'],
    [7, 30, 16, 2],
  ],
  spreadsheet: TABLE,
  data: TABLE,
  document: TEXT,
  code: [
    [8, 8, 12, 2, 'strong'],
    [12, 14, 20, 2],
    [16, 20, 26, 2],
    [16, 26, 14, 2],
    [8, 32, 6, 2, 'strong'],
  ],
  picture: [
    [36, 7, 9, 9, 'strong'],
    [-6, 22, 38, 38, 'faint'],
    [22, 27, 40, 40, 'faint'],
  ],
}

interface ArtifactTileProps {
  readonly artifact: ArtifactRecord
  readonly kind: ArtifactKind
}

/** Shows at a glance what was made: a picture itself, of all else what it looks like from afar. */
export const ArtifactTile = ({ artifact, kind }: ArtifactTileProps) => (
  <span className="artifact-tile" aria-hidden="true">
    <svg viewBox="0 0 56 40">
      {DRAWINGS[kind].map(([x, y, width, height, ink]) => (
        <rect
          key={`${x} ${y}`}
          {...{ x, y, width, height }}
          rx={Math.min(width, height) / 2}
          data-ink={ink}
        />
      ))}
    </svg>
    {isImageArtifact(artifact) && <Picture artifact={artifact} />}
  </span>
)

function Picture({ artifact }: Pick<ArtifactTileProps, 'artifact'>) {
  const preview = useArtifactPreview(artifact, { version: String(artifact.mtime ?? 0) })
  const { src } = useAuthenticatedObjectUrl({ url: preview.kind === 'image' ? preview.url : '' })
  return src ? <img src={src} alt="" /> : null
}
