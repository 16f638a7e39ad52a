/** What a skill's record says of its switch, and of what a person may do with it. */
import { textOf } from '../../../shared/json'
import { hasCapability } from './shared-items'

interface Skill {
  readonly isBuiltin?: boolean
  readonly visibleToOthers?: boolean
  readonly canDisableForEveryone?: boolean
  readonly enabled?: boolean
  readonly enabledForMe?: boolean
  readonly shared?: boolean
  readonly projects?: readonly string[]
  readonly project?: string
  readonly capabilities?: unknown
}

/** Who uses what others use too has a switch of their own for it. */
export const usesPersonalSwitch = ({ isBuiltin, visibleToOthers }: Skill): boolean =>
  isBuiltin === true || visibleToOthers === true

export const canToggleForEveryone = (skill: Skill): boolean =>
  !skill.isBuiltin && skill.visibleToOthers === true && skill.canDisableForEveryone === true

export interface SkillSwitchState {
  readonly isPersonal: boolean
  readonly isOn: boolean
  /** An editor has switched it off for all: no switch of one's own changes that. */
  readonly isOffForEveryone: boolean
}

export function skillSwitchState(skill: Skill): SkillSwitchState {
  const isPersonal = usesPersonalSwitch(skill)
  const isEnabled = skill.enabled !== false
  return {
    isPersonal,
    isOn: isEnabled && skill.enabledForMe !== false,
    isOffForEveryone: isPersonal && !isEnabled,
  }
}

/** The person's own, and others have it from them: everyone, or the teams and people whom they chose. */
export const isOwnShared = (skill: Skill): boolean =>
  (skill.shared === true || skill.visibleToOthers === true) && hasCapability(skill, 'canEdit')

/** The one project that a skill is for. Empty for all. */
export const skillProject = ({ projects = [], project }: Skill): string =>
  textOf(projects[0]) || (project ?? '')
