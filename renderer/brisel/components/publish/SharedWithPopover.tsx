/*
 * Shows who can open something another person shared, read from the server each time the popover
 * opens. The answer is reduced to a publication record, which feeds both the trigger's icon and
 * the read-only view. Until it arrives the icon rests on the artifact itself, and the panel shows
 * the loading state or an error with a retry. Closing throws the answer away.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { type JsonRecord, textOf } from '../../../../shared/json'
import { Button, Icon, Popover } from '../../../ui'
import { fetchWorkspaceAudience } from '../../api/artifact-workspace'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { artifactShareState } from '../../lib/sharing/share-state'
import { useSharingOrgName } from '../../state/people/org-sharing'
import { useOrgTeams, type LoadState } from '../../state/people/teams'
import { LoadStatus } from '../common/LoadStatus'
import { shareKindIcon } from '../common/share-kind'
import { ReadOnlyAccess } from './AccessSummary'
import { SharePart } from './pieces'
import './publish.css'

/** Lists count only where the server names people to this person. */
function audienceIn(answer: JsonRecord, publishedUrl: string): JsonRecord {
  // Unless names is exactly true, the three lists come out empty even if the answer carries them.
  // An answer with accessMode 'specific' and no names thus keeps its mode but lists nobody, and
  // the view says the list is withheld.
  const hasNames = answer['names'] === true
  const lists = ['allowedTeamIds', 'allowedUserIds', 'accessEmails']
  return {
    publishedUrl,
    accessMode: textOf(answer['accessMode']) || 'public',
    ownerOnly: answer['ownerOnly'] === true,
    orgAllowed: answer['orgAllowed'] === true,
    ...Object.fromEntries(lists.map((list) => [list, hasNames ? (answer[list] ?? []) : []])),
  }
}

/**
 * Status and audience change together in one object, whose identity also marks which request it
 * belongs to.
 */
interface Read {
  readonly status: LoadState
  readonly audience: JsonRecord | null
}
const NOTHING: Read = { status: 'idle', audience: null }

/** Who else can open what somebody shared. Nothing can be changed here. */
export function SharedWithPopover({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const [isOpen, setIsOpen] = useState(false)
  const [read, setRead] = useState(NOTHING)
  const { status, audience } = read
  const orgName = useSharingOrgName(isOpen)
  const teams = useOrgTeams(isOpen)
  const shown = audience ?? artifact
  // audienceKnown tells whether the record came from the server or is just the artifact. A kind of
  // 'private' or 'unknown' is drawn with the icon for 'specific', since the button always says
  // that the thing is shared.
  const { kind } = artifactShareState(shown, {
    orgSharing: true,
    teams: teams.teams,
    audienceKnown: audience !== null,
  })
  const load = () => {
    // A fresh object for each request. Open, close and open again makes two of them: the first
    // answer finds the second object in the state, no longer its own, and is dropped. A retry
    // carries the previous audience along.
    const loading: Read = { status: 'loading', audience }
    setRead(loading)
    // An answer counts only for the question that is still open.
    const take = (next: Read) => setRead((now) => (now === loading ? next : now))
    // Success and failure are two arguments of one then, so a rejected request ends in the error
    // status and not in an unhandled rejection.
    fetchWorkspaceAudience(artifact).then(
      (answer) =>
        take({ status: 'ready', audience: audienceIn(answer, artifact.publishedUrl ?? '') }),
      () => take({ status: 'error', audience: null }),
    )
  }
  // Opening always reads anew. Closing puts NOTHING back, which also makes an answer still under
  // way arrive too late to count.
  const change = (next: boolean) => {
    setIsOpen(next)
    if (next) load()
    else setRead(NOTHING)
  }
  return (
    <Popover
      tooltip={isOpen ? null : t('publish.sharedWith.hint')}
      open={isOpen}
      onOpenChange={change}
      align="end"
      sideOffset={8}
      className="share-popup"
      ariaLabel={t('publish.sharedWith.title')}
      trigger={
        <Button
          size="sm"
          aria-label={t('publish.sharedWith.triggerLabel')}
          data-testid="shared-with-trigger"
        >
          <Icon
            of={shareKindIcon(kind === 'private' || kind === 'unknown' ? 'specific' : kind)}
            size={14}
          />
          {t('publish.shared')}
          <Icon of="chevDown" size={12} />
        </Button>
      }
    >
      <h2 className="share-title">{t('publish.sharedWith.title')}</h2>
      <div className="share-body" data-testid="shared-with-panel">
        <SharePart label={t('publish.sharedWith.whoCanOpen')}>
          {status === 'ready' && audience ? (
            <ReadOnlyAccess publication={audience} organization={{ teams, orgName }} />
          ) : (
            <LoadStatus status={status} what={t('publish.load.currentAccess')} onRetry={load} />
          )}
        </SharePart>
      </div>
    </Popover>
  )
}
