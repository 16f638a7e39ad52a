/** Which skills of which team a project's tasks receive. */
import type { CodeProject } from '../../../api/coding/records/projects'

export type SkillSelection = CodeProject['skill_sources']

/** Sources keep the order in which they were first chosen. One without skills goes. */
export function toggleSkillPath(
  selection: SkillSelection,
  sourceId: string,
  path: string,
  isChosen: boolean,
): SkillSelection {
  const isKnown = selection.some(({ source_id: id }) => id === sourceId)
  const sources = isKnown ? selection : [...selection, { source_id: sourceId, enabled_paths: [] }]
  return sources
    .map((source) => {
      if (source.source_id !== sourceId) return source
      const others = source.enabled_paths.filter((one) => one !== path)
      if (!isChosen) return { ...source, enabled_paths: others }
      return source.enabled_paths.includes(path)
        ? source
        : { ...source, enabled_paths: [...others, path] }
    })
    .filter(({ enabled_paths: paths }) => paths.length > 0)
}
