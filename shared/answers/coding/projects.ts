import type { JsonRecord } from '../../json'
import type { Texts } from './texts'

/** What the page sets of a project. The server gives it back as it came. */
export type ProjectField =
  | 'resources'
  | 'connections'
  | 'environment'
  | 'skill_sources'
  | 'default_engine_id'
  | 'default_model'
  | 'default_reasoning_effort'
  | 'default_workspace_mode'
  | 'permission_mode'

export interface Project extends Readonly<Partial<Record<ProjectField, unknown>>> {
  readonly schema_version: 2
  readonly id: string
  readonly name: string
  readonly playbook?: Texts<'repository' | 'branch' | 'cache_path'>
  readonly created_at: string
  readonly updated_at: string
}

/** A folder or a repository of a project, with whatever else the page has written there. */
export interface Resource extends JsonRecord {
  readonly id: string
  readonly name: string
  readonly kind: 'local_folder' | 'repository'
}

/** Whether a task can work in a resource, and on which computers. */
export interface Availability {
  readonly resource_id: string
  readonly status: 'available' | 'offline' | 'unavailable'
  readonly eligible_computer_ids: readonly string[]
  readonly required_computer_id: string | null
  readonly detail: string
}

export interface RepositoryStatus {
  readonly resource_id: string
  readonly available: boolean
  /** There is a checkout on this computer. */
  readonly local: boolean
  readonly branch: string | null
  readonly branches: readonly string[]
  /** Not all of them are named. */
  readonly change_count: number
  readonly changes: readonly string[]
  readonly detail: string | null
}

/** One that an account can see. */
export interface GitHubRepository {
  readonly full_name: string
  readonly clone_url: string
  readonly private: boolean
  readonly archived: boolean
  readonly default_branch: string
  readonly connection_name: string
}

/** An issue or a pull request that a task can be about. */
export interface WorkItem {
  readonly provider: Provider
  readonly kind: 'issue' | 'pull_request'
  readonly url: string
  readonly title: string
  readonly external_id: string
  readonly state: string
  readonly author: string
  readonly assignee: string | null
  readonly updated_at: string
  readonly connection_name: string
}

/** The same with all that is said there. */
export interface SourceContext extends WorkItem {
  readonly body: string
  readonly comments: readonly Comment[]
  readonly attachments: readonly JsonRecord[]
}

export type Comment = Texts<'id' | 'author' | 'body' | 'url' | 'created_at'>

export type Provider = 'github' | 'linear'

/** An account through which a project reaches an outside service. */
export interface Integration {
  readonly provider: Provider
  readonly connection_name: string
  readonly label: string
  readonly status: 'connected' | 'reconnect'
}

/** Whether a folder is there to begin a task in. */
export interface FolderCheck {
  readonly folder: {
    readonly id: string
    readonly name: string
    readonly path: string
    readonly base_branch: string | null
  }
  readonly inspection: { readonly exists: boolean; readonly is_directory: boolean }
  readonly base_branch_available: boolean
}
