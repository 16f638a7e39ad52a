/** Which artifacts the rail lists, and how. */
import type { IconName } from '../../../ui'
import { isDocArtifact } from '../../lib/artifacts/artifact-files'
import {
  isLiveApp,
  isWidgetArtifact,
  type ArtifactRecord,
} from '../../lib/artifacts/artifact-kinds'
import { isArtifactOf } from '../../lib/project-facts'
import type { ProjectRecord } from '../../lib/projects'

const RAIL_ARTIFACTS_MIN_ROWS = 6
const MOST_OTHERS = 12

const FILE_KIND_ICONS = {
  globe: 'html htm',
  image: 'png jpg jpeg gif svg webp bmp ico',
  code: 'py js mjs cjs ts tsx jsx css scss less sh bash zsh rb go rs java c h cpp hpp yaml yml toml',
  slides: 'pptx ppt odp key',
  database: 'csv tsv parquet xlsx xls xlsm db sqlite json jsonl ndjson sql',
} as const satisfies Partial<Readonly<Record<IconName, string>>>

const ICON_OF: ReadonlyMap<string, IconName> = new Map(
  Object.entries(FILE_KIND_ICONS).flatMap(([icon, endings]) =>
    endings.split(' ').map((ending) => [ending, icon as IconName] as const),
  ),
)

export const fileIcon = (ending: string): IconName =>
  ICON_OF.get(ending.replace(/^\./, '').toLowerCase()) ?? 'doc'

export const artifactIcon = (artifact: ArtifactRecord): IconName =>
  isLiveApp(artifact) ? 'appWindow' : isDocArtifact(artifact) ? 'doc' : fileIcon(artifact.ext ?? '')

export interface RailArtifacts {
  /** Of this task, which are all shown. */
  readonly own: readonly ArtifactRecord[]
  readonly others: readonly ArtifactRecord[]
  readonly hiddenCount: number
}

/** What the task made, then what else there is in its project. */
export function railArtifacts(
  artifacts: readonly ArtifactRecord[],
  project: ProjectRecord,
  taskId?: string,
): RailArtifacts {
  const all = artifacts.filter((one) => isArtifactOf(one, project) && !isWidgetArtifact(one))
  const isOwn = (one: ArtifactRecord) => taskId !== undefined && one.originConversationId === taskId
  const own = all.filter(isOwn)
  const others = all.filter((one) => !isOwn(one)).slice(0, MOST_OTHERS)
  const shown = Math.max(0, RAIL_ARTIFACTS_MIN_ROWS - own.length)
  return { own, others, hiddenCount: Math.max(0, others.length - shown) }
}
