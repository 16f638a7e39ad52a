import { useStore } from '../../../lib/store'
import type { SkillRecord } from '../../api/skills'
import { skillCanEdit } from '../../lib/sharing/skill-access'
import { orgSharing } from '../../state/data/org-sharing'

/** Where an organisation shares, people are not offered what only an owner can do. */
export function useIsOthers(skill: SkillRecord): boolean {
  const { capabilities } = useStore(orgSharing)
  return skill.isBuiltin === true || (capabilities.enabled && !skillCanEdit(skill))
}
