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
  readonly supersedes?: readonly { readonly source_name: string; readonly name: string }[]
}

export interface LibraryDocument {
  readonly item: LibraryItem
  readonly files: readonly string[]
  readonly selected_path: string
  readonly content: string
}
