/*
 * Sums up in one line who may use a skill, and opens a popover with the longer list. Access for
 * the whole organisation and access for the owner alone are answered with plain text; otherwise
 * the names become a button. The names come from useRecipientRows, which gets the allowed people
 * and the teams left after the default ones are taken out.
 */
import { useState } from 'react'
import { formatList, useTexts } from '../../../../lib/i18n'
import { Icon, Popover } from '../../../../ui'
import type { SkillRecord } from '../../../api/skills'
import { useRecipientRows } from '../../../components/sharing/recipient-rows'
import { AudienceList } from '../../../components/sharing/RecipientList'
import { withoutDefaultTeams } from '../../../lib/sharing/directory'
import { everyoneAtText } from '../../../lib/sharing/sharing-texts'
import { skillAccessOf } from '../../../lib/sharing/skill-access'
import { visibilityOfSkillAccess } from '../../../lib/sharing/skill-audience'
import { useSkillSharing } from './skill-sharing'
import './skill-sharing.css'

const NAMES_SHOWN = 2
/**
 * Limits the list in the popover, while NAMES_SHOWN limits the line on the button.
 */
const MOST_ROWS = 50

/** Who uses a skill besides its owner, by name. */
export function SkillRecipients({ skill }: { readonly skill: SkillRecord }) {
  const t = useTexts('library')
  const p = useTexts('projects')
  const { teams, orgName } = useSkillSharing()
  const [isOpen, setIsOpen] = useState(false)
  const { orgAllowed, allowedTeamIds, allowedUserIds } = skillAccessOf(skill)
  const teamIds = withoutDefaultTeams(allowedTeamIds, teams.teams)
  const named = { teamIds, userIds: allowedUserIds, emails: [] }
  // Called before the early returns below, since React needs the same hooks in the same order on
  // each render.
  const { rows } = useRecipientRows(named, { teams, orgName })
  // Must come before the test for empty rows: access for the organisation can come without a
  // single name, and would then read as private.
  if (visibilityOfSkillAccess(skillAccessOf(skill), teams.teams) === 'org') {
    return everyoneAtText(orgName)
  }
  if (rows.length === 0) return p('messages.orgSharing.onlyMeTitle')
  const all = rows.map(({ primary }) => primary)
  // With five rows the first two are listed, followed by +3. With two rows both are listed and no
  // number is added.
  const names =
    all.length > NAMES_SHOWN
      ? `${formatList(all.slice(0, NAMES_SHOWN))} +${all.length - NAMES_SHOWN}`
      : formatList(all)
  return (
    <Popover
      open={isOpen}
      onOpenChange={setIsOpen}
      className="skill-recipients"
      ariaLabel={t('recipients.sharedWith')}
      trigger={
        <button
          type="button"
          className="skill-recipients-names"
          aria-label={t('skillDetail.audienceAriaLabel', { names })}
        >
          <span className="cut">{names}</span>
          <Icon of="chevDown" size={12} />
        </button>
      }
    >
      <h2>{t('recipients.sharedWith')}</h2>
      <AudienceList
        orgAllowed={orgAllowed}
        teamIds={allowedTeamIds}
        userIds={allowedUserIds}
        orgName={orgName}
        teams={teams}
        label={t('recipients.sharedWith')}
        limit={MOST_ROWS}
      />
    </Popover>
  )
}
