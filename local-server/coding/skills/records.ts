import type { LibraryItem } from '../../../shared/answers/coding/skills'

/** What an agent gets to read of one entry. */
export interface SkillText {
  readonly call: string
  readonly kind: LibraryItem['kind']
  /** Told in all tasks of the project, also where nobody calls for it. */
  readonly isForAll: boolean
  readonly description: string
  readonly text: string
}

export const SKILL_FILE = 'SKILL.md'
