import { randomUUID } from 'node:crypto'
import { basename } from 'node:path'
import type { JsonRecord } from '../../../shared/json'
import { isRecord, textOrNull } from '../../../shared/json'
import { freeName, plainFileName } from '../../files'
import { list, text } from '../../http/calls'
import { inspect } from './git/inspect'
import type { Inspection } from './git/inspect'
import { OWN_BRANCHES } from './git/worktrees'
import { PERMISSION_LEVELS } from './records'
import type {
  PermissionLevel,
  RepositorySetup,
  Session,
  TaskFolder,
  WorkspaceMode,
} from './records'
import { Refusal } from './refusal'

/** A folder that a task is to work on, and who says so. */
export interface Source {
  readonly id: string
  readonly name: string
  readonly path: string
  readonly baseBranch: string | null
}

export interface Wish {
  readonly sources: readonly Source[]
  readonly project: { readonly id: string; readonly name: string } | null
  /** As the page sent it. */
  readonly body: JsonRecord
}

const TITLE_LENGTH = 70

/** The record of a new task. Its folders are made when it first runs. */
export async function newSession({ sources, project, body }: Wish): Promise<Session> {
  const setup = setupOf(body.repository_setup)
  const inspections = await Promise.all(sources.map(({ path }) => inspect(path)))
  const mode = modeOf(body.workspace_mode, inspections)
  const id = randomUUID()
  const title = titleOf(text(body.prompt))
  const folders = sources.map((source, at) => {
    const inspection = inspections[at]
    if (!inspection?.is_directory) throw new Refusal(400, `The folder ${source.path} is not there.`)
    return folderOf(source, inspection, mode, setup)
  })
  const [first] = folders
  if (!first) throw new Refusal(400, 'A task needs a folder to work in.')
  const now = new Date().toISOString()
  return {
    schema_version: 1,
    id,
    title,
    engine_id: text(body.engine_id) || 'codex',
    model: text(body.model),
    reasoning_effort: textOrNull(body.reasoning_effort),
    permission_mode: levelOf(body.permission_mode),
    task_mode: body.task_mode === 'plan' ? 'plan' : 'build',
    status: 'ready',
    run_status: null,
    archived: false,
    pinned: false,
    project_id: project?.id ?? null,
    project_name: project?.name ?? null,
    resource_ids: sources.map((source) => source.id),
    scope_all_project_resources: project !== null && body.resource_ids === undefined,
    source_contexts: list(body.source_contexts).filter(isRecord),
    source_path: first.source_path,
    source_dirty: first.source_dirty,
    repository_root: first.repository_root,
    base_revision: first.base_revision,
    workspace_mode: mode,
    workspace_kind: first.workspace_kind,
    workspace_path: '',
    workspace_warning: null,
    workspaces: withOwnBranches(withOwnNames(folders), setup.branch ?? branchOf(title, id)),
    repository_setup: setup,
    pending_approval: null,
    pending_question: null,
    queued_instructions: [],
    writes_allowed: folders.every((folder) => folder.base_revision !== null),
    allowed_commands: [],
    handed_over: {},
    seen_versions: {},
    last_error: null,
    active_turn_id: null,
    event_count: 0,
    created_at: now,
    updated_at: now,
  }
}

const levelOf = (value: unknown): PermissionLevel =>
  PERMISSION_LEVELS.find((level) => level === value) ?? 'supervised'

function titleOf(prompt: string) {
  const line = prompt.trim().split('\n')[0]?.trim() ?? ''
  return line.length <= TITLE_LENGTH ? line : `${line.slice(0, TITLE_LENGTH - 1).trimEnd()}…`
}

/** A copy of its own where there is something to copy. */
function modeOf(wished: unknown, inspections: readonly Inspection[]): WorkspaceMode {
  if (wished === 'in_place') return 'in_place'
  const hasHistory = inspections.every(({ revision }) => revision !== null)
  if (hasHistory) return 'worktree'
  if (wished !== 'worktree') return 'in_place'
  const without = inspections.find(({ revision }) => revision === null)
  const name = basename(without?.path ?? '')
  throw without?.is_git
    ? new Refusal(409, `${name} has no commits yet.`, 'no_commits', name)
    : new Refusal(409, `${name} is no Git repository.`, 'not_a_repository', name)
}

function folderOf(
  { id, name, path, baseBranch }: Source,
  { repository_root: root, revision, branch, dirty }: Inspection,
  mode: WorkspaceMode,
  setup: RepositorySetup,
): TaskFolder {
  const isCopy = mode === 'worktree'
  return {
    folder_id: id,
    folder_name: plainFileName(name),
    source_path: path,
    workspace_path: isCopy ? '' : path,
    workspace_kind: isCopy ? 'git_worktree' : 'direct_folder',
    repository_root: root,
    base_revision: revision,
    base_branch: (isCopy && (setup.base_branches[id] ?? baseBranch)) || branch,
    task_branch: null,
    source_dirty: dirty,
  }
}

/** Two folders of a project can have the same name. */
function withOwnNames(folders: readonly TaskFolder[]): readonly TaskFolder[] {
  const names: string[] = []
  return folders.map((folder) => {
    const name = freeName(folder.folder_name, names)
    names.push(name)
    return { ...folder, folder_name: name }
  })
}

/** Folders of one repository can't be on the same branch at a time. */
function withOwnBranches(folders: readonly TaskFolder[], branch: string): readonly TaskFolder[] {
  const taken = new Map<string, number>()
  return folders.map((folder) => {
    const root = folder.repository_root ?? ''
    if (folder.workspace_kind !== 'git_worktree') return folder
    const count = (taken.get(root) ?? 0) + 1
    taken.set(root, count)
    return { ...folder, task_branch: count === 1 ? branch : `${branch}-${count}` }
  })
}

function branchOf(title: string, id: string) {
  const words = title.toLowerCase().match(/[a-z0-9]+/g) ?? ['task']
  return `${OWN_BRANCHES}${words.slice(0, 5).join('-')}-${id.slice(0, 8)}`
}

function setupOf(value: unknown): RepositorySetup {
  const given = isRecord(value) ? value : {}
  const bases = isRecord(given.base_branches) ? Object.entries(given.base_branches) : []
  return {
    branch: textOrNull(given.branch),
    base_branches: Object.fromEntries(bases.map(([id, branch]) => [id, text(branch)])),
    include_local_changes: given.include_local_changes === true,
  }
}
