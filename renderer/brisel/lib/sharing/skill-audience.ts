/** Who may use a skill, while a person chooses it. */
import { sharedTranslator } from '../../../lib/i18n'
import { includesDefaultTeam, withoutDefaultTeams, type Team } from './directory'
import { countText, everyoneAtText } from './sharing-texts'
import {
  EMPTY_SKILL_ACCESS,
  sharedWithOrgOrTeams,
  skillAccessOf,
  type SharedSkill,
  type SkillAccess,
} from './skill-access'

export type SkillAudience = 'private' | 'org' | 'specific'

/** A team that everyone belongs to stands for the organisation. */
export function visibilityOfSkillAccess(
  { orgAllowed, allowedTeamIds, allowedUserIds }: SkillAccess,
  teams: readonly Team[],
): SkillAudience {
  if (orgAllowed || includesDefaultTeam(allowedTeamIds, teams)) return 'org'
  return allowedTeamIds.length + allowedUserIds.length > 0 ? 'specific' : 'private'
}

interface Chosen {
  readonly teamIds: readonly string[]
  readonly userIds: readonly string[]
}

/** What a choice comes to. Nobody's standard is what few people use. */
export function skillAccessFor(
  audience: SkillAudience,
  { teamIds, userIds }: Chosen,
  alwaysOn: boolean,
): SkillAccess {
  const access: SkillAccess = {
    ...EMPTY_SKILL_ACCESS,
    orgAllowed: audience === 'org',
    ...(audience === 'specific' && { allowedTeamIds: teamIds, allowedUserIds: userIds }),
  }
  return { ...access, alwaysOn: alwaysOn && sharedWithOrgOrTeams(access) }
}

interface Organization {
  readonly teams: readonly Team[]
  readonly orgName: string | null
}

/** In a few words beside a skill's name. Null for a skill of one's own. */
export function skillAudienceSummary(
  skill: SharedSkill,
  { teams, orgName }: Organization,
): string | null {
  const access = skillAccessOf(skill)
  if (visibilityOfSkillAccess(access, teams) === 'org') return everyoneAtText(orgName)
  const teamIds = withoutDefaultTeams(access.allowedTeamIds, teams)
  const only = teamIds.length === 1 ? teams.find(({ id }) => id === teamIds[0]) : undefined
  const people = access.allowedUserIds.length
  const parts = [
    only
      ? sharedTranslator('projects')('messages.orgSharing.teamBadge', { team: only.display_name })
      : teamIds.length > 0 && countText(teamIds.length, 'teams'),
    people > 0 && countText(people, 'people'),
  ].filter(Boolean)
  return parts.length > 0 ? parts.join(' · ') : null
}
