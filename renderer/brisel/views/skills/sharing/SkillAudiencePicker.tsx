/*
 * Lets a person choose who may use a skill and reports each change to the parent as a SkillAccess.
 * The audience and the names are kept here once somebody chooses; before that they are worked out
 * from the value passed in. The cards, the recipient picker and the switch all go through choose.
 * The always-on setting is not kept here but read from value, so the parent must pass back what
 * onChange gave it.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import {
  orgAccessOption,
  privateAccessOption,
  specificAccessOption,
} from '../../../components/sharing/access/access-options'
import { AccessModeCards } from '../../../components/sharing/access/AccessModeCards'
import { RecipientPicker } from '../../../components/sharing/picker/RecipientPicker'
import { orgShareBlockedHint } from '../../../lib/sharing/capabilities'
import { withoutDefaultTeams } from '../../../lib/sharing/directory'
import { alwaysOnBlockedHint, type SkillAccess } from '../../../lib/sharing/skill-access'
import {
  skillAccessFor,
  visibilityOfSkillAccess,
  type SkillAudience,
} from '../../../lib/sharing/skill-audience'
import { AlwaysOnSwitch } from './AlwaysOnSwitch'
import { useSkillSharing } from './skill-sharing'

interface SkillAudiencePickerProps {
  readonly value: SkillAccess
  /** Whoever is chosen by name: nobody yet, while the choice cannot be saved. */
  readonly onChange: (access: SkillAccess, isPending: boolean) => void
  readonly canEdit: boolean
}

/**
 * The ids stay in the choice whatever the audience is, so going from named people to the
 * organisation and back brings the same names up again.
 */
interface Choice {
  readonly audience: SkillAudience
  readonly teamIds: readonly string[]
  readonly userIds: readonly string[]
}

/** Who may use a skill: its owner, the organisation, or teams and people by name. */
export function SkillAudiencePicker({ value, onChange, canEdit }: SkillAudiencePickerProps) {
  const t = useTexts('library')
  const { capabilities, teams, orgName } = useSkillSharing()
  // Until somebody chooses, it follows what is saved and the teams as they arrive.
  const [chosen, setChosen] = useState<Choice | null>(null)
  const { audience, teamIds, userIds } = chosen ?? {
    audience: visibilityOfSkillAccess(value, teams.teams),
    teamIds: withoutDefaultTeams(value.allowedTeamIds, teams.teams),
    userIds: value.allowedUserIds,
  }
  // A part replaces just the fields it names, and the others stay as shown. The switch alone
  // passes alwaysOn; for the rest it keeps the current value.
  const choose = (part: Partial<Choice>, alwaysOn = value.alwaysOn) => {
    const next = { audience, teamIds, userIds, ...part }
    setChosen(next)
    // No team and one person add up to 1, which can be saved; no team and no person give 0, which
    // is pending. The other two audiences need no names.
    const isPending =
      next.audience === 'specific' && next.teamIds.length + next.userIds.length === 0
    onChange(skillAccessFor(next.audience, next, alwaysOn), isPending)
  }
  // Built from the audience on display, so the switch and its lock reason match the selected card.
  const access = skillAccessFor(audience, { teamIds, userIds }, value.alwaysOn)
  const people = (
    <RecipientPicker
      value={{ teamIds, userIds, emails: [] }}
      orgName={orgName}
      teams={teams}
      onChange={(next) =>
        choose({ audience: 'specific', teamIds: next.teamIds, userIds: next.userIds })
      }
    />
  )
  return (
    <>
      <AccessModeCards
        ariaLabel={t('share.whoCanUseSkill')}
        value={audience}
        options={[
          privateAccessOption('skill'),
          orgAccessOption(orgName, orgShareBlockedHint(capabilities, 'skill')),
          { ...specificAccessOption('skill'), editor: people },
        ]}
        onValueChange={(next) =>
          choose({ audience: next === 'private' || next === 'org' ? next : 'specific' })
        }
      />
      {(audience === 'org' || (audience === 'specific' && teamIds.length > 0)) && (
        <AlwaysOnSwitch
          checked={access.alwaysOn}
          lockReason={alwaysOnBlockedHint(access, { capabilities, canEdit })}
          onChange={(isOn) => choose({}, isOn)}
        />
      )}
    </>
  )
}
