/** Who may use a skill, and whether it is part of every task. */
import type { JsonRecord } from '../../../../shared/json'
import { isRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { mergeEntries, mergeFields } from '../../../lib/merge-changes'
import { hasCapability } from '../shared-items'
import { readAccessWire, readAudienceRecord, skillAccessBody } from './audience'
import { canShareWithOrg, type SharingCapabilities } from './capabilities'

/**
 * The cleaned form that the rules below work on. Addresses have no place in it: a skill is shared
 * with teams, people or the organisation.
 */
export interface SkillAccess {
  readonly orgAllowed: boolean
  readonly allowedTeamIds: readonly string[]
  readonly allowedUserIds: readonly string[]
  readonly alwaysOn: boolean
}

export const EMPTY_SKILL_ACCESS: SkillAccess = {
  orgAllowed: false,
  allowedTeamIds: [],
  allowedUserIds: [],
  alwaysOn: false,
}

export const SKILL_SECTIONS = ['mine', 'shared_with_me', 'team', 'org'] as const
export type SkillSection = (typeof SKILL_SECTIONS)[number]

/** What the rules read of a skill. */
export interface SharedSkill {
  /**
   * Typed as unknown because the values are checked where they are read: a missing or odd one
   * falls back to a default.
   */
  readonly access?: unknown
  readonly section?: unknown
  readonly canEdit?: unknown
  readonly isBuiltin?: boolean
  readonly capabilities?: unknown
}

/**
 * The line between wide and narrow sharing: named people alone, however many, do not count as
 * wide.
 */
export const sharedWithOrgOrTeams = ({ orgAllowed, allowedTeamIds }: SkillAccess): boolean =>
  orgAllowed || allowedTeamIds.length > 0

/** What few people use is nobody's standard. */
const withAlwaysOn = (access: SkillAccess): SkillAccess => ({
  ...access,
  alwaysOn: access.alwaysOn && sharedWithOrgOrTeams(access),
})

/**
 * Lists that are missing become empty and anything but a real true becomes false, so a skill
 * without any access record reads as private. Always on is cleared last, when the rest is settled.
 */
export function skillAccessOf({ access }: SharedSkill): SkillAccess {
  const { orgAllowed, teamIds, userIds, alwaysOn } = readAudienceRecord(access)
  return withAlwaysOn({
    orgAllowed: orgAllowed === true,
    allowedTeamIds: teamIds ?? [],
    allowedUserIds: userIds ?? [],
    alwaysOn: alwaysOn === true,
  })
}

/** What somebody changed of it, on how it is by now. */
export const onNewestSkillAccess = (
  forms: readonly [from: SkillAccess, now: SkillAccess, typed: SkillAccess],
): SkillAccess => ({
  ...mergeFields(forms, []),
  allowedTeamIds: mergeEntries(
    forms.map(({ allowedTeamIds }) => allowedTeamIds),
    String,
  ),
  allowedUserIds: mergeEntries(
    forms.map(({ allowedUserIds }) => allowedUserIds),
    String,
  ),
})

/** As it is saved. */
export function skillAccessPayload(access: SkillAccess) {
  // The lists go under the names that skillAccessBody takes. Always on is passed through the same
  // rule as on reading, so a form that was narrowed to a few people after the switch was set is
  // saved with it off.
  const { orgAllowed, allowedTeamIds: teamIds, allowedUserIds: userIds } = access
  return skillAccessBody({ orgAllowed, teamIds, userIds }, withAlwaysOn(access))
}

export const isPrivateSkillAccess = (access: SkillAccess): boolean =>
  !sharedWithOrgOrTeams(access) && access.allowedUserIds.length === 0

export const isAlwaysOn = (skill: SharedSkill): boolean => skillAccessOf(skill).alwaysOn

/**
 * A section that is not in the list is treated as one's own.
 */
export const skillSection = ({ section }: SharedSkill): SkillSection =>
  SKILL_SECTIONS.find((known) => known === section) ?? 'mine'

/**
 * A plain true or false on the skill wins; the capabilities are asked when there is none.
 */
export const skillCanEdit = (skill: SharedSkill): boolean =>
  typeof skill.canEdit === 'boolean' ? skill.canEdit : hasCapability(skill, 'canEdit')

/**
 * Silence allows it: `canShare` blocks when it is exactly false, not when it is missing.
 */
export const canShareSkill = (skill: SharedSkill): boolean =>
  !skill.isBuiltin &&
  skillCanEdit(skill) &&
  !(isRecord(skill.capabilities) && skill.capabilities.canShare === false)

/** Why somebody cannot change whether a skill is part of every task. Null when they can. */
export function alwaysOnBlockedHint(
  access: SkillAccess,
  { capabilities, canEdit = false }: { capabilities: SharingCapabilities; canEdit?: boolean },
): string | null {
  // Null here means that there is nothing to explain, not that the switch works: alwaysOnControl
  // turns such a skill down before it asks.
  if (!sharedWithOrgOrTeams(access)) return null
  const t = sharedTranslator('projects')
  // For teams the right to edit decides. Once the organisation is allowed that right is not looked
  // at, and the right to share with everyone decides instead.
  if (!access.orgAllowed) {
    return canEdit ? null : t('messages.orgSharing.alwaysOnEditorHint')
  }
  if (canShareWithOrg(capabilities, 'skill')) return null
  // Rights that could not be fetched are no refusal, so the text blames the connection and does
  // not send anybody to an admin.
  return capabilities.permissionsKnown
    ? t('messages.orgSharing.alwaysOnOrgAdminHint')
    : t('messages.orgSharing.verdileUnreachableHint')
}

export interface AlwaysOnControl {
  readonly allowed: boolean
  readonly reason: string | null
}

export function alwaysOnControl(
  skill: SharedSkill,
  capabilities: SharingCapabilities,
): AlwaysOnControl {
  const access = skillAccessOf(skill)
  // Turned down without a reason, as for a skill that is built in or shared with a few people.
  if (skill.isBuiltin || !sharedWithOrgOrTeams(access)) return { allowed: false, reason: null }
  const canEdit = skillCanEdit(skill)
  const reason = alwaysOnBlockedHint(access, { capabilities, canEdit })
  // Both are needed: an admin who may share with everyone gets no reason even without the right to
  // edit this skill.
  return { allowed: canEdit && reason === null, reason }
}

/**
 * Compares sorted copies, so a, b equals b, a. Duplicates count: a, a is not the same as a.
 */
const sameMembers = (one: readonly string[], other: readonly string[]): boolean =>
  JSON.stringify(one.toSorted()) === JSON.stringify(other.toSorted())

/** Whether two records, in the form in which they are sent, mean the same people. */
export function sameAudience(one: JsonRecord, other: JsonRecord): boolean {
  // Both are read the same way first, so a field that one record leaves out and the other has as
  // empty need not differ. Addresses are not compared.
  const [a, b] = [readAccessWire(one), readAccessWire(other)]
  return (
    a.orgAllowed === b.orgAllowed &&
    sameMembers(a.teamIds, b.teamIds) &&
    sameMembers(a.userIds, b.userIds)
  )
}

/**
 * The same people are not enough here: a record that differs just in being always on still has to
 * be saved.
 */
export const sameSkillAccess = (one: JsonRecord, other: JsonRecord): boolean =>
  sameAudience(one, other) && readAccessWire(one).alwaysOn === readAccessWire(other).alwaysOn
