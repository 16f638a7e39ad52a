/*
 * Finds a skill's project in the store and gives its display name, or the text for all projects
 * when the skill names none.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import type { SkillRecord } from '../../api/skills'
import { projectDisplayName } from '../../lib/project-names'
import { skillProject } from '../../lib/skills'
import { projects } from '../../state/store/projects'

/** The project that a skill is for. */
export function ProjectName({ skill }: { readonly skill: SkillRecord }) {
  const t = useTexts('library')
  const name = skillProject(skill)
  // A project that is not in the store is still shown, by its bare name.
  const project = useStore(projects).find((one) => one.name === name) ?? { name }
  return name ? projectDisplayName(project) : t('skillDetail.allProjects')
}
