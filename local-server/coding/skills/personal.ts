import { asList, asText, type JsonRecord, trimmed } from '../../../shared/json'
import type { PersonalSkill } from '../../../shared/answers/coding/skills'
import type { Item } from '../../../node/collection'
import {
  dropSkill,
  findSkill,
  freshSkill,
  isOwn,
  keepSkill,
  readSkillFile,
} from '../../store/skills'
import type { Skills } from '../../store/skills'
import { Refusal } from '../../workbench/refusal'

const MOST_BYTES = 120_000

/** A person's own skills. They are the same in the chat and in coding tasks. */
export function openPersonalSkills(skills: Skills) {
  const get = (id: string): Item => {
    const skill = findSkill(skills, id)
    if (!skill) throw new Refusal(404, 'This skill is not there any more.')
    if (!isOwn(skill)) throw new Refusal(403, 'Only your own skills can be changed.')
    return skill
  }
  const fresh = (name: string): Item => {
    const skill = freshSkill(skills, name)
    if (!skill) throw new Refusal(409, `A skill named ${name} already exists.`)
    return skill
  }
  return {
    read: (id: string) => recordOf(get(id)),
    async add(body: JsonRecord) {
      const { name, ...written } = writtenIn(body)
      return recordOf(await keepSkill(skills, { ...fresh(name), ...written }))
    },
    async take(content: string) {
      if (Buffer.byteLength(content) > MOST_BYTES) throw tooLong()
      const skill = readSkillFile(content)
      if (!skill) {
        throw new Refusal(400, 'The file must name the skill and describe it in its first lines.')
      }
      const { name, description, instructions } = skill
      const written = { description, declarative: instructions }
      return recordOf(await keepSkill(skills, { ...fresh(name), ...written }))
    },
    async change(id: string, body: JsonRecord) {
      const skill = get(id)
      const { name, ...written } = writtenIn(body)
      if (name === skill.id) return recordOf(await keepSkill(skills, { ...skill, ...written }))
      // The short name stays, by which people call for it.
      const renamed = { ...skill, ...written, id: name }
      if (skills.get(name)) throw new Refusal(409, `A skill named ${name} already exists.`)
      const saved = await keepSkill(skills, renamed)
      await dropSkill(skills, skill.id)
      return recordOf(saved)
    },
    remove: (id: string) => dropSkill(skills, get(id).id),
  }
}

const recordOf = (skill: Item): PersonalSkill => ({
  id: asText(skill.slug) || skill.id,
  name: skill.id,
  description: asText(skill.description),
  instructions: asText(skill.declarative),
  enabled: skill.enabled !== false,
  projects: asList(skill.projects),
})

function writtenIn({ name, description, instructions, enabled }: JsonRecord) {
  const written = {
    name: trimmed(name),
    description: trimmed(description),
    declarative: asText(instructions),
  }
  if (Object.values(written).some((value) => value.trim() === '')) {
    throw new Refusal(400, 'A skill needs a name, a description and instructions.')
  }
  if (Buffer.byteLength(written.declarative) > MOST_BYTES) throw tooLong()
  return { ...written, enabled: enabled !== false }
}

const tooLong = () => new Refusal(413, 'Keep the instructions under 120 KB.')
