/** One entry of the library, by the names that the page reads. */
export interface LibraryItem {
  readonly id: string
  readonly kind: 'skill' | 'instructions' | 'workflow'
  readonly name: string
  readonly description: string
  readonly origin: 'team' | 'personal' | 'built_in'
  readonly source_id: string | null
  readonly source_name: string
  /** Its last part is what people call it by, after a dollar sign. */
  readonly path: string
  readonly version: string
  readonly enabled: boolean
  readonly enabled_project_ids: readonly string[]
}

export interface LibraryDocument {
  readonly item: LibraryItem
  readonly files: readonly string[]
  readonly selected_path: string
  readonly content: string
}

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
