/*
 * Draws the line under an artifact that tells its audience, open comments, owner and unshared
 * changes. While an action runs on the artifact, a spinner and the name of that action replace all
 * of this. The names of the organisation, owners and members come from the members context, so
 * ShareStatus has to be drawn inside it, as the library page does.
 */
import { useTexts } from '../../../lib/i18n'
import { Badge, cx, Icon, Spinner } from '../../../ui'
import { useOrgMode } from '../../lib/feature-flags'
import { openComments } from '../../state/artifacts/opened'
import type { Phase } from './artifact-actions'
import type { ListedArtifact } from './artifact-list'
import { useOpenComments } from './comment-counts'
import { useMembers } from './members'
import { AUDIENCE_ICONS, audienceLabel, shareHint } from './share-hint'
import './artifacts.css'

interface ShareStatusProps {
  readonly listed: ListedArtifact
  readonly phase: Phase | undefined
}

/**
 * Text keys by phase. A phase added to the Phase type has to get its text here, or this no longer
 * compiles.
 */
const PHASES = {
  updating: 'status.updating',
  unpublishing: 'status.stoppingSharing',
  deleting: 'status.deleting',
} as const satisfies Readonly<Record<Phase, string>>

/** Who can open an artifact, and whether they see its newest version. */
export function ShareStatus({ listed, phase }: ShareStatusProps) {
  const t = useTexts('artifacts')
  const isOrganization = useOrgMode()
  const { orgName, ownerName, sharedWith } = useMembers()
  const { artifact, access, status, owner } = listed
  const audience = audienceLabel(access, orgName)
  // This return comes after the hooks, since React needs the same hooks on each render, whether or
  // not a phase is set.
  if (phase) {
    return (
      <div className="artifact-line">
        <span className="artifact-mark">
          <Spinner />
        </span>
        {t(PHASES[phase])}
      </div>
    )
  }
  const isShared = status === 'shared'
  // Both of these audiences get the is-public mark. It is independent of is-shared, which follows
  // from the status.
  const isOpen = access === 'public' || access === 'website'
  // The tooltip takes the first text that is not empty: the people it is shared with, then the
  // hint on sharing, then the audience label already visible.
  return (
    <div className="artifact-line">
      <span className={cx('artifact-mark', isShared && 'is-shared', isOpen && 'is-public')}>
        <Icon of={AUDIENCE_ICONS[access]} size={12} />
      </span>
      <span
        className="artifact-audience cut"
        title={sharedWith(artifact) || shareHint(listed, isOrganization) || audience}
      >
        {audience}
      </span>
      <OpenComments listed={listed} />
      {owner !== 'me' && (
        <Badge size="xs" variant="muted" className="artifact-owner" title={ownerName(owner)}>
          <span className="cut">{ownerName(owner)}</span>
        </Badge>
      )}
      {isShared && artifact.modified && (
        <Badge size="xs" variant="warning" dot className="artifact-changes">
          <span className="cut">{t('status.unsharedChanges')}</span>
        </Badge>
      )}
    </div>
  )
}

/**
 * The button shows 99 as "99" and 100 as "99+". Its label and tooltip still get the exact count.
 */
const MOST_COUNTED = 99

function OpenComments({ listed: { artifact } }: Pick<ShareStatusProps, 'listed'>) {
  const t = useTexts('artifacts')
  const count = useOpenComments(artifact)
  // With no open comments there is no button at all, rather than a zero.
  if (count === 0) return null
  const label = t('artifactsView.openComments', { count })
  return (
    <button
      type="button"
      className="artifact-comments"
      aria-label={label}
      title={`${label}\n${t('artifactsView.openCommentsHint')}`}
      onClick={() => openComments(artifact)}
    >
      <Icon of="comment" size={12} />
      {count > MOST_COUNTED ? `${MOST_COUNTED}+` : count}
    </button>
  )
}
