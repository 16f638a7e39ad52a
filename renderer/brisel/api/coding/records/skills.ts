import { asList } from '../../../../../shared/json'
import { flag, listOf, maybe, number, recordOf, said, text, texts } from '../../readers'

export const readSkillItem = recordOf({
  id: text,
  kind: text,
  name: text,
  description: said,
  origin: text,
  source_id: maybe(text),
  source_name: said,
  path: text,
  version: maybe(text),
  enabled: flag,
  enabled_project_ids: texts,
  supersedes: listOf(recordOf({ source_name: text, name: text })),
})
export type SkillLibraryItem = ReturnType<typeof readSkillItem>

export const readSkillSource = recordOf({
  id: text,
  name: text,
  repository: text,
  branch: text,
  current_revision: maybe(text),
  available_revision: maybe(text),
  update_available: flag,
  item_count: number,
  enabled_project_count: number,
  diff: text,
  error: maybe(said),
})
/** A repository from which a team takes its skills. */
export type SkillSource = ReturnType<typeof readSkillSource>

export const readSkillLibrary = recordOf({
  sources: listOf(readSkillSource),
  items: listOf(readSkillItem),
})
export type SkillLibraryPage = ReturnType<typeof readSkillLibrary>

export const readSkillDocument = recordOf({
  item: readSkillItem,
  files: texts,
  selected_path: text,
  content: text,
})
export type SkillDocument = ReturnType<typeof readSkillDocument>

/** A skill of the person's own, which this computer keeps. */
export const readPersonalSkill = recordOf({
  name: text,
  description: text,
  instructions: text,
  enabled: flag,
  /** Those that it is kept to, if any. */
  projects: asList,
})
