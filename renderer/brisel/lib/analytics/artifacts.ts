import { flagOrNull } from '../../../../shared/json'
import { send } from './capture'

export const trackDataSourceConnected = (sourceType?: string | null): void =>
  send('data_source_connected', { source_type: sourceType || 'unknown' })

export const trackArtifactBuilt = (type?: string | null, id?: string | null): void =>
  send('artifact_built', { artifact_type: type || 'unknown', ...(id && { artifact_id: id }) })

export const trackArtifactPublished = (id?: string | null, visibility?: string | null): void =>
  send('artifact_published', { artifact_id: id ?? '', visibility: visibility || 'public' })

export const trackArtifactStatsOpened = ({
  artifactId,
  accessMode,
  hasViews,
}: {
  readonly artifactId?: string | null
  readonly accessMode?: string | null
  readonly hasViews?: boolean
}): void =>
  send('artifact_stats_opened', {
    artifact_id: artifactId ?? '',
    access_mode: accessMode ?? null,
    has_views: hasViews === true,
  })

export interface SharedArtifact {
  readonly artifactId?: string | null
  readonly artifactType?: string | null
  /** Where the action began. */
  readonly entry?: string | null
  /** Of the publication. */
  readonly reportId?: string | null
}

const about = ({ artifactId, artifactType, entry, reportId }: SharedArtifact) => ({
  artifact_id: artifactId ?? '',
  artifact_type: artifactType || 'unknown',
  entry: entry || 'other',
  report_id: reportId ?? '',
})

export const trackArtifactShareOpened = ({
  isShared,
  ...artifact
}: SharedArtifact & { readonly isShared?: boolean | null }): void =>
  send('artifact_share_opened', { ...about(artifact), is_shared: flagOrNull(isShared) })

export interface ShareSummary {
  readonly shared?: boolean | null
  readonly audience?: string | null
  readonly orgWide?: boolean | null
  readonly teamCount?: number | null
  readonly peopleCount?: number | null
}

export const trackArtifactAccessChanged = ({
  before,
  after,
  notified,
  ...artifact
}: SharedArtifact & {
  readonly before?: ShareSummary | null
  readonly after?: ShareSummary | null
  readonly notified?: boolean
}): void =>
  send('artifact_access_changed', {
    ...about(artifact),
    was_shared: flagOrNull(before?.shared),
    is_shared: flagOrNull(after?.shared),
    was_audience: before?.audience || 'unknown',
    audience: after?.audience || 'unknown',
    org_wide: after?.orgWide ?? null,
    team_count: after?.teamCount ?? null,
    people_count: after?.peopleCount ?? null,
    notified: notified === true,
  })

export const trackArtifactAccessChangeFailed = ({
  reason,
  ...artifact
}: SharedArtifact & { readonly reason?: string | null }): void =>
  send('artifact_access_change_failed', { ...about(artifact), reason: reason || 'error' })

export const trackArtifactLinkCopied = (artifact: SharedArtifact): void =>
  send('artifact_link_copied', about(artifact))

export const trackArtifactDownloaded = ({
  kind = 'file',
  format,
  ...artifact
}: SharedArtifact & { readonly kind?: string; readonly format?: string | null }): void =>
  send('artifact_downloaded', {
    ...about(artifact),
    kind,
    ...(kind === 'export' && format && { format }),
  })
