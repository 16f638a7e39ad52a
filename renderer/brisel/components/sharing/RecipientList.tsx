/*
 * Shows whom something is shared with, as a list of rows that folds when it is long. One view
 * lists the named recipients and renders nothing without them; the other describes a whole
 * audience and puts in a row for everybody or for nobody else where names alone would not tell it.
 * Both get their rows from useRecipientRows and hand them to the same folding list.
 */
import { useState } from 'react'
import { sharedTranslator, useTexts } from '../../../lib/i18n'
import { everyoneAtText } from '../../lib/sharing/sharing-texts'
import { includesDefaultTeam, withoutDefaultTeams } from '../../lib/sharing/directory'
import type { Recipients } from '../../lib/sharing/share-state'
import { useOrgTeams, type TeamsState } from '../../state/people/teams'
import { RecipientRow } from './RecipientRow'
import {
  useRecipientRows,
  type RecipientRowItem,
  type RecipientRowsOptions,
} from './recipient-rows'
import './recipients.css'

interface RecipientListProps {
  readonly rows: readonly RecipientRowItem[]
  readonly label: string
  /** A list of one more is shown whole: a button for one row saves nothing. */
  readonly limit?: number
  readonly testId?: string
}

/** Folds a long list until somebody asks for the rest. */
function RecipientList({ rows, label, limit = 4, testId }: RecipientListProps) {
  const t = useTexts('library')
  const [isExpanded, setIsExpanded] = useState(false)
  // With the limit of 4, five rows are all shown, while six rows become four and a button that
  // counts the other 2.
  const isFolded = !isExpanded && rows.length > limit + 1
  const shown = isFolded ? rows.slice(0, limit) : rows
  return (
    <ul
      className="recipients"
      aria-label={label}
      data-testid={testId}
      data-expanded={isExpanded || undefined}
    >
      {shown.map((row) => (
        <RecipientRow key={row.key} row={row} />
      ))}
      {isFolded && (
        <li>
          <button type="button" className="link" onClick={() => setIsExpanded(true)}>
            {t('recipients.more', { count: rows.length - limit })}
          </button>
        </li>
      )}
    </ul>
  )
}

/** Whom a publication is shared with by name. Nothing where there is nobody. */
export function SharedWithList({
  recipients,
  ...options
}: RecipientRowsOptions & { readonly recipients: Recipients }) {
  const t = useTexts('library')
  const { rows } = useRecipientRows(recipients, options)
  if (rows.length === 0) return null
  return <RecipientList rows={rows} label={t('recipients.sharedWith')} testId="shared-with" />
}

interface AudienceListProps {
  readonly orgAllowed: boolean
  readonly teamIds: readonly string[]
  readonly userIds: readonly string[]
  readonly orgName?: string | null
  readonly teams?: TeamsState | null
  readonly label?: string
  readonly limit?: number
}

/**
 * Makes a row that stands for no single recipient. Its remove label is empty because these lists
 * pass no remove handler to their rows.
 */
const special = (key: 'org' | 'me', primary: string, secondary: string): RecipientRowItem => ({
  key,
  kind: key === 'org' ? 'org' : 'private',
  primary,
  secondary,
  removeLabel: '',
})

/** Who can use a skill, also where that is everybody or nobody else. */
export function AudienceList(props: AudienceListProps) {
  const { orgAllowed, teamIds, userIds, orgName = null, limit = 6 } = props
  const t = useTexts('library')
  // A hook may not be called conditionally, so the flag tells it whether teams are wanted; those
  // from the props come first.
  const own = useOrgTeams(!props.teams)
  const teams = props.teams ?? own
  // A default team stands for everybody here, so it is taken out of the named rows and shown
  // through the organisation row instead.
  const named = { teamIds: withoutDefaultTeams(teamIds, teams.teams), userIds, emails: [] }
  const { rows } = useRecipientRows(named, { teams, orgName })
  const p = sharedTranslator('projects')
  // Sharing with a default team counts the same as allowing the whole organisation.
  const isForAll = orgAllowed || includesDefaultTeam(teamIds, teams.teams)
  const all = isForAll
    ? [special('org', everyoneAtText(orgName), p('messages.orgSharing.everyoneAtDesc')), ...rows]
    : rows
  const nobody = special(
    'me',
    p('messages.orgSharing.onlyMeTitle'),
    p('messages.orgSharing.onlyMeDesc.skill'),
  )
  return (
    <RecipientList
      rows={all.length > 0 ? all : [nobody]}
      label={props.label ?? t('recipients.whoCanUseIt')}
      limit={limit}
      testId="audience-list"
    />
  )
}
