/*
 * Works out whom a publication names and shows it without controls. The publication record is
 * turned into an access form, the form into recipients, and these into one summary line. The
 * read-only view combines that line with the access card and puts the list of names below it.
 * Whether an organization is present decides if teams and users count, or addresses alone.
 */
import { useTexts } from '../../../lib/i18n'
import { Icon } from '../../../ui'
import type { JsonRecord } from '../../../../shared/json'
import { accessFormFromArtifact } from '../../lib/sharing/access-form'
import { parseEmailList } from '../../lib/sharing/emails'
import {
  accessCardOf,
  countRecipients,
  recipientsSummary,
  type AccessCard,
  type Recipients,
} from '../../lib/sharing/share-state'
import type { TeamsState } from '../../state/people/teams'
import { SharedWithList } from '../sharing/RecipientList'
import '../sharing/access/access.css'

export interface AccessSummaryProps {
  readonly publication: JsonRecord
  /** Null where people are their addresses. */
  readonly organization: { readonly teams: TeamsState; readonly orgName: string | null } | null
}

const NOBODY: Recipients = { teamIds: [], userIds: [], emails: [] }

/** Whom a publication names, and the line that sums them up. */
export function namedIn({ publication, organization }: AccessSummaryProps) {
  const orgSharing = organization !== null
  const teams = organization?.teams.teams
  const form = accessFormFromArtifact(publication, { orgSharing, teams })
  const emails = parseEmailList(form.emailsText).valid
  // Without an organization, team and user ids are dropped and only the valid addresses remain.
  const named = orgSharing ? { ...form, emails } : { ...NOBODY, emails }
  // Names left in the form under another mode don't count: with mode 'private' and two addresses
  // the result is still NOBODY.
  const recipients: Recipients = form.mode === 'specific' ? named : NOBODY
  // The empty string for nobody matters to callers, who fall back to another text with ||.
  const summary =
    countRecipients(recipients) > 0
      ? recipientsSummary(recipients, { orgName: organization?.orgName, emailsOnly: !orgSharing })
      : ''
  return { recipients, summary }
}

export const NamedList = (props: AccessSummaryProps) => (
  <SharedWithList
    recipients={namedIn(props).recipients}
    teams={props.organization?.teams}
    orgName={props.organization?.orgName}
    emailsOnly={!props.organization}
  />
)

/** Who can open what somebody else shared. Nothing here can be changed. */
export function ReadOnlyAccess(props: AccessSummaryProps) {
  const { publication, organization } = props
  const t = useTexts('artifacts')
  const card = accessCardOf(publication, {
    orgSharing: organization !== null,
    orgName: organization?.orgName,
  })
  // Replaces parts of the card's own wording. A 'specific' card whose list is empty gets an empty
  // summary, and so says that the list is withheld. Other kinds keep the card's text.
  const said: Partial<AccessCard> =
    card.key === 'private'
      ? {
          title: t('publish.sharedWith.ownerOnlyTitle'),
          desc: t('publish.sharedWith.ownerOnlyDesc'),
        }
      : card.key === 'specific' || card.key === 'specificPeople'
        ? { desc: namedIn(props).summary || t('publish.sharedWith.listWithheld') }
        : {}
  // The order of the spread lets the replacements win, while the icon always comes from the card.
  const { icon, title, desc } = { ...card, ...said }
  return (
    <div data-testid="access-summary">
      <div className="access-trigger is-read">
        <Icon of={icon} />
        <span className="access-words">
          <span className="cut">{title}</span>
          <span className="access-second">{desc}</span>
        </span>
      </div>
      <NamedList {...props} />
    </div>
  )
}
