/** Which skills show, and who gets them. */
import type {
  SkillLibraryItem,
  SkillLibraryPage,
  SkillSource,
} from '../../api/coding/records/skills'
import { matchesSearch } from '../../lib/matches-search'

export const ORIGINS = ['all', 'team', 'personal', 'built_in'] as const
export type Origin = (typeof ORIGINS)[number]

interface SkillGroups {
  readonly sources: readonly {
    readonly source: SkillSource
    readonly items: readonly SkillLibraryItem[]
  }[]
  readonly personal: readonly SkillLibraryItem[]
  readonly builtIn: readonly SkillLibraryItem[]
}

/** A source without skills is hidden by a search alone. */
export function groupSkills(page: SkillLibraryPage, query: string, origin: Origin): SkillGroups {
  const matching = page.items.filter(
    (item) =>
      (origin === 'all' || origin === item.origin) &&
      matchesSearch(query, [item.name, item.description, item.source_name, item.path].join(' ')),
  )
  const of = (wanted: Origin) => matching.filter((item) => item.origin === wanted)
  const team = of('team')
  const sources = origin === 'all' || origin === 'team' ? page.sources : []
  return {
    sources: sources
      .map((source) => ({ source, items: team.filter((item) => item.source_id === source.id) }))
      .filter(({ items }) => query.trim() === '' || items.length > 0),
    personal: of('personal'),
    builtIn: of('built_in'),
  }
}

/**
 * What each project whose choice changed has of a source from now on: the server takes that as a whole.
 * @param items as the library has them at this moment
 */
export function projectAssignments(
  item: SkillLibraryItem,
  chosen: readonly string[],
  items: readonly SkillLibraryItem[],
) {
  const before = item.enabled_project_ids
  const changed = [...new Set([...before, ...chosen])].filter(
    (id) => before.includes(id) !== chosen.includes(id),
  )
  return changed.map((id) => {
    const others = items.filter(
      (one) =>
        one.source_id === item.source_id &&
        one.path !== item.path &&
        one.enabled_project_ids.includes(id),
    )
    const paths = others.map(({ path }) => path)
    return { project_id: id, enabled_paths: chosen.includes(id) ? [...paths, item.path] : paths }
  })
}
