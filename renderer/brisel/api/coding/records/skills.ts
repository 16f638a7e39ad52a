import { asList } from '../../../../../shared/json'
import { all, flag, listOf, maybe, number, recordOf, said, text, texts } from '../../readers'

export const readSkillItem = recordOf({
  ...all(text, 'id', 'kind', 'name', 'origin', 'path'),
  ...all(said, 'description', 'source_name'),
  ...all(maybe(text), 'source_id', 'version'),
  enabled: flag,
  enabled_project_ids: texts,
  supersedes: listOf(recordOf({ source_name: text, name: text })),
})
export type SkillLibraryItem = ReturnType<typeof readSkillItem>

export const readSkillSource = recordOf({
  ...all(text, 'id', 'name', 'repository', 'branch', 'diff'),
  ...all(maybe(text), 'current_revision', 'available_revision'),
  update_available: flag,
  ...all(number, 'item_count', 'enabled_project_count'),
  error: maybe(said),
})
export type SkillSource = ReturnType<typeof readSkillSource>

export const readSkillLibrary = recordOf({
  sources: listOf(readSkillSource),
  items: listOf(readSkillItem),
})
export type SkillLibraryPage = ReturnType<typeof readSkillLibrary>

export const readSkillDocument = recordOf({
  item: readSkillItem,
  files: texts,
  ...all(text, 'selected_path', 'content'),
})
export type SkillDocument = ReturnType<typeof readSkillDocument>

/** A skill of the person's own, which this computer keeps. */
export const readPersonalSkill = recordOf({
  ...all(text, 'name', 'description', 'instructions'),
  enabled: flag,
  /** Those that it is kept to, if any. */
  projects: asList,
})
