import { isRecord, recordsOf } from '../../../../../shared/json'
import { flag, listOf, mapOf, maybe, number, recordOf, said, text, texts } from '../../readers'

const readCommand = recordOf({ id: text, label: text, argv: texts, phase: text })
/** A program with its arguments, never a line for a shell. */
export type ProjectCommand = ReturnType<typeof readCommand>

export const readResource = recordOf({
  kind: text,
  id: text,
  name: text,
  path: maybe(text),
  computer_id: maybe(text),
  source_url: maybe(text),
  local_path: maybe(text),
  default_branch: maybe(text),
  checkout_strategy: maybe(text),
  provider: maybe(text),
  repository: maybe(text),
  connector_name: maybe(text),
  use_connector_for_clone: maybe(flag),
  commands: listOf(readCommand),
})
/** A folder or a repository of a project. */
export type CodeProjectResource = ReturnType<typeof readResource>

const readFields = recordOf({
  id: text,
  name: text,
  resources: listOf(readResource),
  skill_sources: listOf(recordOf({ source_id: text, enabled_paths: texts })),
  connections: listOf(recordOf({ provider: text, name: text, label: text })),
  environment: recordOf({ variables: mapOf(text), port_names: texts }),
  default_engine_id: maybe(text),
  default_model: maybe(text),
  default_reasoning_effort: maybe(text),
  default_workspace_mode: maybe(text),
  permission_mode: maybe(text),
  playbook: maybe(recordOf({ repository: text, branch: text, cache_path: text })),
  created_at: text,
  updated_at: text,
})
export type CodeProject = ReturnType<typeof readFields>

/** Projects from before there were repositories list folders. */
export function readProject(value: unknown): CodeProject {
  const project = readFields(value)
  if (!isRecord(value) || Array.isArray(value['resources'])) return project
  const folders = recordsOf(value['folders'])
  const asResource = { kind: 'local_folder', computer_id: 'local' }
  return {
    ...project,
    resources: folders.map((folder) => readResource({ ...folder, ...asResource })),
  }
}

export const readAvailability = recordOf({
  resource_id: text,
  status: text,
  eligible_computer_ids: texts,
  required_computer_id: maybe(text),
  detail: maybe(said),
})
/** Whether a task can work in a resource, and on which computers. */
export type ResourceAvailability = ReturnType<typeof readAvailability>

export const readRepositoryStatus = recordOf({
  resource_id: text,
  available: flag,
  local: flag,
  branch: maybe(text),
  branches: texts,
  changes: texts,
  change_count: number,
  detail: maybe(said),
})
export type RepositoryStatus = ReturnType<typeof readRepositoryStatus>

export const readGitHubRepository = recordOf({
  full_name: text,
  clone_url: text,
  private: flag,
  archived: flag,
  default_branch: maybe(text),
  connection_name: text,
})
/** One that a connection can see. */
export type GitHubRepository = ReturnType<typeof readGitHubRepository>

export const readPlaybook = recordOf({
  configured: flag,
  update_available: flag,
  items: listOf(recordOf({ path: text, name: text, kind: text, enabled: flag })),
  diff: text,
  current_revision: text,
  error: maybe(said),
})
/** What a team has set up for a project. */
export type PlaybookStatus = ReturnType<typeof readPlaybook>
