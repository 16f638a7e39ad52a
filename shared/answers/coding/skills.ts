import type { Texts } from './texts'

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
  /** Those of the same name that give way to it. Other servers tell of them. */
  readonly supersedes?: readonly Texts<'source_name' | 'name'>[]
}

export interface LibraryDocument {
  readonly item: LibraryItem
  readonly files: readonly string[]
  readonly selected_path: string
  readonly content: string
}

/** A repository from which a team takes its skills. */
export interface SkillSource {
  readonly id: string
  readonly name: string
  readonly repository: string
  readonly branch: string
  readonly current_revision: string
  readonly available_revision: string
  readonly update_available: boolean
  readonly item_count: number
  readonly enabled_project_count: number
  readonly diff: string
  /** Why it could not be read the last time. */
  readonly error: string | null
}

export interface SkillLibraryPage {
  readonly sources: readonly SkillSource[]
  readonly items: readonly LibraryItem[]
}

/** A skill of the person's own. */
export interface PersonalSkill {
  readonly id: string
  readonly name: string
  readonly description: string
  readonly instructions: string
  readonly enabled: boolean
  /** Those that it is kept to, if any. */
  readonly projects: readonly unknown[]
}

/** What a team has set up for one project. */
export interface PlaybookStatus extends Pick<
  SkillSource,
  'update_available' | 'diff' | 'current_revision' | 'error'
> {
  readonly configured: boolean
  readonly items: readonly Pick<LibraryItem, 'path' | 'name' | 'kind' | 'enabled'>[]
}

/** What a task has at hand beside its agent's own tools. */
export interface Extensions extends Readonly<Record<ExtensionKind, readonly Extension[]>> {
  /** Of what could not be read. */
  readonly errors: readonly string[]
  readonly config_path: string | null
}

type ExtensionKind = 'skills' | 'mcp_servers' | 'plugins' | 'apps' | 'hooks'

export interface Extension {
  readonly id: string
  readonly label: string
  readonly description: string
  readonly detail: string
  readonly status: 'enabled' | 'disabled'
  /** Other servers look for what is installed twice. */
  readonly path?: string
  readonly supersedes?: readonly {
    readonly id: string
    readonly detail: string
    readonly path?: string
  }[]
}
