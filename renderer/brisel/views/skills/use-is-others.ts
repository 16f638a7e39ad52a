import { useStore } from '../../../lib/store'
import type { SkillRecord } from '../../api/skills'
import { skillCanEdit } from '../../lib/sharing/skill-access'
import { skillSharing } from '../../state/data/skill-sharing'

/** Where an organisation shares, people are not offered what only an owner can do. */
export function useIsOthers(skill: SkillRecord): boolean {
  const { capabilities } = useStore(skillSharing)
  return skill.isBuiltin === true || (capabilities.enabled && !skillCanEdit(skill))
}
