/** What there is to know of a folder before somebody works in it. */
export interface Inspection {
  readonly path: string
  readonly exists: boolean
  readonly is_directory: boolean
  readonly is_git: boolean
  readonly repository_root: string | null
  readonly branch: string | null
  readonly revision: string | null
  readonly dirty: boolean
  /** Why git won't work in a repository that is there, in its own words. */
  readonly refusal: string | null
}
