import { text } from '../../http/calls'
import type { Item } from '../store/collection'
import { allSkills, isOwn, skillFile } from '../store/skills'
import type { Skills } from '../store/skills'

const FILE = 'SKILL.md'

const nameOf = (skill: Item) => text(skill.slug) || skill.id

/** A skill as the library of coding tasks lists it. Those of the chat serve there, too. */
export const libraryItem = (skill: Item) => ({
  id: skill.id,
  kind: 'skill',
  name: skill.id,
  description: text(skill.description),
  origin: isOwn(skill) ? 'personal' : 'built_in',
  source_id: null,
  source_name: isOwn(skill) ? 'Personal' : 'Built in',
  path: `${nameOf(skill)}/${FILE}`,
  version: text(skill.updatedAt),
  enabled: skill.enabled !== false,
  enabled_project_ids: [],
})

export const libraryDocument = (skill: Item) => ({
  item: libraryItem(skill),
  files: [FILE],
  selected_path: FILE,
  content: skillFile({
    name: nameOf(skill),
    description: text(skill.description),
    instructions: text(skill.declarative),
  }),
})

/** What the skills say that a message calls for by `$name`. */
export function skillsCalledIn(skills: Skills, prompt: string): string {
  const called = new Set([...prompt.matchAll(/\$([\w.-]+)/g)].map(([, name]) => name))
  return allSkills(skills)
    .filter((skill) => skill.enabled !== false && called.has(nameOf(skill)))
    .map((skill) => `The skill ${nameOf(skill)} says:\n${text(skill.declarative)}`)
    .join('\n\n')
}
