/*
 * Gives answers about projects, their resources, repositories and playbooks a fixed shape.
 * `readProject` is more than a list of fields: it also turns the older form, with folders in place
 * of resources, into the present one. Callers therefore deal with `resources` alone. The exported
 * types follow from the readers, so shape and type cannot drift apart.
 */
import { isRecord, recordsOf } from '../../../../../shared/json'
import { all, flag, listOf, mapOf, maybe, number, recordOf, said, text, texts } from '../../readers'

const readCommand = recordOf({ id: text, label: text, argv: texts, phase: text })
/** A program with its arguments, never a line for a shell. */
export type ProjectCommand = ReturnType<typeof readCommand>

/**
 * Also used by `readProject` to build resources from folders. `use_connector_for_clone` has three
 * outcomes, missing, false and true, and missing should not be taken for false unseen.
 */
export const readResource = recordOf({
  ...all(text, 'kind', 'id', 'name'),
  ...all(maybe(text), 'path', 'computer_id', 'source_url', 'local_path', 'default_branch'),
  ...all(maybe(text), 'checkout_strategy', 'provider', 'repository', 'connector_name'),
  use_connector_for_clone: maybe(flag),
  commands: listOf(readCommand),
})
export type CodeProjectResource = ReturnType<typeof readResource>

/**
 * Kept inside the module because it knows nothing of folders; others should read through
 * `readProject`. The names under `variables` are not known beforehand, hence `mapOf` instead of a
 * record.
 */
const readFields = recordOf({
  ...all(text, 'id', 'name', 'created_at', 'updated_at'),
  ...all(maybe(text), 'default_engine_id', 'default_model', 'default_reasoning_effort'),
  ...all(maybe(text), 'default_workspace_mode', 'permission_mode'),
  resources: listOf(readResource),
  skill_sources: listOf(recordOf({ source_id: text, enabled_paths: texts })),
  connections: listOf(recordOf({ provider: text, name: text, label: text })),
  environment: recordOf({ variables: mapOf(text), port_names: texts }),
  playbook: maybe(recordOf({ repository: text, branch: text, cache_path: text })),
})
export type CodeProject = ReturnType<typeof readFields>

/** Projects from before there were repositories list folders. */
export const readProject: typeof readFields = (value) => {
  const project = readFields(value)
  // An array under `resources` settles it, even an empty one: a project without resources does not
  // fall back to its folders.
  if (!isRecord(value) || Array.isArray(value['resources'])) return project
  // Taken from the original value, as `folders` is not among the fields of `project`.
  const folders = recordsOf(value['folders'])
  // Spread after the folder, so these two values win over any of the same name. A folder `{ id:
  // 'a', path: '/work' }` becomes a resource with that id and path, of kind `local_folder` on
  // computer `local`.
  const asResource = { kind: 'local_folder', computer_id: 'local' }
  return {
    ...project,
    resources: folders.map((folder) => readResource({ ...folder, ...asResource })),
  }
}

export const readAvailability = recordOf({
  ...all(text, 'resource_id', 'status'),
  eligible_computer_ids: texts,
  required_computer_id: maybe(text),
  detail: maybe(said),
})
export type ResourceAvailability = ReturnType<typeof readAvailability>

/**
 * `change_count` is read by itself and not counted from `changes`, so use it for the number and
 * the list for the entries.
 */
export const readRepositoryStatus = recordOf({
  resource_id: text,
  ...all(flag, 'available', 'local'),
  branch: maybe(text),
  ...all(texts, 'branches', 'changes'),
  change_count: number,
  detail: maybe(said),
})
export type RepositoryStatus = ReturnType<typeof readRepositoryStatus>

export const readGitHubRepository = recordOf({
  ...all(text, 'full_name', 'clone_url', 'connection_name'),
  ...all(flag, 'private', 'archived'),
  default_branch: maybe(text),
})
export type GitHubRepository = ReturnType<typeof readGitHubRepository>

/**
 * `diff` and `update_available` are separate fields; neither is derived from the other here.
 */
export const readPlaybook = recordOf({
  ...all(flag, 'configured', 'update_available'),
  ...all(text, 'diff', 'current_revision'),
  error: maybe(said),
  items: listOf(recordOf({ path: text, name: text, kind: text, enabled: flag })),
})
export type PlaybookStatus = ReturnType<typeof readPlaybook>
