/** Which skills the screen shows, in which order and under which headings. */
import { compareNames } from '../../lib/compare-names'
import { matchesSearch } from '../../lib/matches-search'
import type { SkillRecord } from '../../api/skills'
import { timeOf } from '../../lib/relative-time'
import { SKILL_SECTIONS, skillSection, type SkillSection } from '../../lib/sharing/skill-access'
import { skillProject } from '../../lib/skills'

export type SkillSort = 'name' | 'recent'

/**
 * Both follow the contract of sort: a negative number puts one first, a positive one puts other
 * first.
 */
const ORDERS: Readonly<Record<SkillSort, (one: SkillRecord, other: SkillRecord) => number>> = {
  name: (one, other) => compareNames(one.label, other.label),
  // The operands are swapped to bring the newest to the top: with times 100 for one and 200 for
  // other the result is 100, so other goes first.
  recent: (one, other) => timeOf(other.updatedAt) - timeOf(one.updatedAt),
}

export function findSkills(
  skills: readonly SkillRecord[],
  { query, sort }: { readonly query: string; readonly sort: SkillSort },
): readonly SkillRecord[] {
  const fits = (skill: SkillRecord) =>
    matchesSearch(query, skill.label, skill.description, skillProject(skill))
  // toSorted returns a new array, so the list passed in keeps its order.
  return skills.filter(fits).toSorted(ORDERS[sort])
}

export interface SkillGroup {
  /** Null where nobody shares: there all are one's own. */
  readonly section: SkillSection | null
  readonly skills: readonly SkillRecord[]
}

export interface GroupedSkills {
  readonly groups: readonly SkillGroup[]
  readonly builtIn: readonly SkillRecord[]
}

export function groupSkills(skills: readonly SkillRecord[], isSharedInOrg: boolean): GroupedSkills {
  // Built-in skills are taken out before grouping and returned apart, so none appears twice.
  const own = skills.filter(({ isBuiltin }) => !isBuiltin)
  // The order of SKILL_SECTIONS becomes the order of the headings, and within each the skills keep
  // the order they came in, so sorting has to happen before.
  const groups: readonly SkillGroup[] = isSharedInOrg
    ? SKILL_SECTIONS.map((section) => ({
        section,
        skills: own.filter((skill) => skillSection(skill) === section),
      }))
    : [{ section: null, skills: own }]
  return {
    groups: groups.filter((group) => group.skills.length > 0),
    builtIn: skills.filter(({ isBuiltin }) => isBuiltin),
  }
}
