/** What the organisation lets people share: read once, for all skills of the screen. */
import { createContext, use } from 'react'
import { sharedTranslator } from '../../../../lib/i18n'
import type { JsonRecord } from '../../../../../shared/json'
import type { SkillRecord } from '../../../api/skills'
import { loadSkillCatalogue, setSkillAccessAndRefresh } from '../../../state/data/skill-catalogue'
import {
  DEFAULT_SHARING_CAPABILITIES,
  type SharingCapabilities,
} from '../../../lib/sharing/capabilities'
import {
  alwaysOnControl,
  canShareSkill,
  skillAccessOf,
  skillAccessPayload,
  sameAudience,
  skillCanEdit,
  type SkillAccess,
} from '../../../lib/sharing/skill-access'
import { alwaysOnHelp } from '../../../lib/sharing/sharing-texts'
import { notify } from '../../../state/store/toasts'
import { NO_TEAMS, type TeamsState } from '../../../state/people/teams'

export interface SkillSharingSettings {
  readonly capabilities: SharingCapabilities
  readonly teams: TeamsState
  readonly orgName: string | null
}

export const SkillSharingContext = createContext<SkillSharingSettings>({
  capabilities: DEFAULT_SHARING_CAPABILITIES,
  teams: NO_TEAMS,
  orgName: null,
})

export const useSkillSharing = (): SkillSharingSettings => use(SkillSharingContext)

export const canOpenShare = (skill: SkillRecord, { capabilities }: SkillSharingSettings): boolean =>
  capabilities.enabled && (canShareSkill(skill) || alwaysOnControl(skill, capabilities).allowed)

/** Where an organisation shares, people are not offered what only an owner can do. */
export const hidesOwnerActions = (
  skill: SkillRecord,
  { capabilities }: SkillSharingSettings,
): boolean => skill.isBuiltin === true || (capabilities.enabled && !skillCanEdit(skill))

/** Who may use it by now, also by what somebody changed elsewhere. */
export async function newestAccessOf(skill: SkillRecord): Promise<SkillAccess> {
  const answer = await loadSkillCatalogue({ afterCurrent: true })
  if (!answer.ok) throw answer.error
  return skillAccessOf(answer.skills.find(({ label }) => label === skill.label) ?? skill)
}

/** @param payload what is left out stays as it was */
export async function saveSkillAccess(skill: SkillRecord, payload: JsonRecord): Promise<void> {
  const before: JsonRecord = skillAccessPayload(skillAccessOf(skill))
  const after: JsonRecord = { ...before, ...payload }
  await setSkillAccessAndRefresh(skill.slug || skill.label, payload)
  const name = skill.label
  const isOnlyAlwaysOn = sameAudience(before, after) && before['always_on'] !== after['always_on']
  const title = isOnlyAlwaysOn
    ? alwaysOnHelp(after['always_on'] === true, name)
    : sharedTranslator('library')('skills.sharing.updated', { name })
  notify({ type: 'success', title })
}
