/*
 * Chooses between the list of skills and the detail of one. The catalogue's skills pass through
 * useSwitched first, so the list and the detail both work with the same switched records.
 */
import { useEffect } from 'react'
import { useStore } from '../../../lib/store'
import { loadSkillCatalogue, useSkillCatalogue } from '../../state/data/skill-catalogue'
import { openedSkill } from '../../state/store/opened-skill'
import { SkillDetail } from './SkillDetail'
import { SkillSharingProvider } from './sharing/SkillSharingProvider'
import { SkillsList } from './SkillsList'
import { useSwitched } from './switches'
import './skills.css'

/** The skills that the agent has, or the one that was opened. */
export function SkillsView() {
  const { skills } = useSkillCatalogue()
  const switched = useSwitched(skills)
  const label = useStore(openedSkill)
  // A label that matches no skill, because it is gone or the catalogue has not loaded, leads to
  // the list.
  const opened = label === null ? undefined : switched.find((skill) => skill.label === label)
  // The void matters: React would take a returned promise for a cleanup function.
  useEffect(() => void loadSkillCatalogue(), [])
  return (
    <SkillSharingProvider>
      {opened ? <SkillDetail key={label} skill={opened} /> : <SkillsList skills={switched} />}
    </SkillSharingProvider>
  )
}
