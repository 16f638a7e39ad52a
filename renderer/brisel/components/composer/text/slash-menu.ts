/** The menu that a slash opens while a message is written. */
import type { SkillRecord } from '../../../api/skills'
import { matchesSearch } from '../../../lib/matches-search'

export interface SlashMenuItem {
  readonly id: string
  readonly label: string
  readonly hint: string
  readonly kind: 'action' | 'skill'
  readonly name: string
  readonly run?: () => void
}

export interface SlashQuery {
  /** Where the slash stands. */
  readonly at: number
  readonly query: string
}

/** The slash that is being written, when there is one right before the caret. */
export function slashQueryAt(text: string, caret: number): SlashQuery | null {
  const match = /(?<!\S)\/([\p{L}\p{M}\p{N}_-]*)$/u.exec(text.slice(0, caret))
  return match ? { at: match.index, query: (match[1] ?? '').toLowerCase() } : null
}

const isForProject = ({ projects, project }: SkillRecord, name: string | undefined): boolean => {
  const own = projects?.[0] ?? project
  return !own || own === name
}

export function slashMenuItems(
  query: string,
  actions: readonly SlashMenuItem[],
  skills: readonly SkillRecord[],
  projectName: string | undefined,
): readonly SlashMenuItem[] {
  const offered = skills
    .filter(({ enabled, enabledForMe }) => enabled !== false && enabledForMe !== false)
    .filter((skill) => isForProject(skill, projectName))
    .map(({ label, description }): SlashMenuItem => {
      return { id: `skill:${label}`, label, hint: description ?? '', kind: 'skill', name: label }
    })
  return [...actions, ...offered].filter(({ label, hint }) => matchesSearch(query, label, hint))
}
