import { randomUUID } from 'node:crypto'
import { workspaceModes } from './modes'
import type { WorkspaceModes } from './modes'
import {
  asRecord,
  asText,
  isRecord,
  type JsonRecord,
  recordsOf,
  textOrNull,
} from '../../shared/json'
import { freeName, plainFileName } from '../../node/files'
import { marksOfFilters } from './git/cautious'
import { checkBranchName } from './git/commit'
import { askGit } from './git/git'
import { inspect } from './git/inspect'
import { ownBranchName } from './git/worktrees'
import { PERMISSION_LEVELS } from './records'
import type {
  Inspection,
  PermissionLevel,
  ProjectCommand,
  RepositorySetup,
  Session,
  Source,
  TaskFolder,
  WorkspaceMode,
} from './records'
import { Refusal } from './refusal'

export interface Wish {
  readonly sources: readonly Source[]
  readonly project: { readonly id: string; readonly name: string } | null
  readonly commands: readonly ProjectCommand[]
  readonly ports: Session['ports']
  /** As the page sent it. */
  readonly body: JsonRecord
}

const TITLE_LENGTH = 72

/** The record of a new task. Its folders are made when it first runs. */
export async function newSession({
  sources,
  project,
  commands,
  ports,
  body,
}: Wish): Promise<Session> {
  const setup = setupOf(body.repository_setup)
  const inspections = await Promise.all(sources.map(({ path }) => inspect(path)))
  const mode = modeOf(body, await workspaceModes(sources))
  const id = randomUUID()
  const title = titleOf(asText(body.prompt))
  if (mode === 'worktree') await checkBranch(setup.branch, sources)
  const folders = await Promise.all(
    sources.map((source, at) => {
      const inspection = inspections[at]
      if (inspection?.is_directory) return folderOf(source, inspection, mode, setup)
      throw new Refusal(400, `The folder ${source.path} is not there.`)
    }),
  )
  const [first] = folders
  if (!first) throw new Refusal(400, 'A task needs a folder to work in.')
  const branch = setup.branch ?? (await branchNameFor(title, id, folders))
  const now = new Date().toISOString()
  return {
    schema_version: 1,
    id,
    title,
    engine_id: asText(body.engine_id) || 'codex',
    model: asText(body.model),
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
    source_contexts: recordsOf(body.source_contexts),
    source_path: first.source_path,
    source_dirty: first.source_dirty,
    repository_root: first.repository_root,
    base_revision: first.base_revision,
    workspace_mode: mode,
    workspace_kind: first.workspace_kind,
    workspace_path: '',
    workspace_warning: null,
    workspaces: withOwnBranches(withOwnNames(folders), branch),
    repository_setup: setup,
    project_commands: commands,
    ports,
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

/** The whole of it on one line, as far as that fits into a list. */
export function titleOf(prompt: string) {
  const line = prompt.trim().replaceAll(/\s+/g, ' ')
  if (line.length <= TITLE_LENGTH) return line
  // Never within a character.
  const cut = line.slice(0, TITLE_LENGTH - 1).replace(/[\uD800-\uDBFF]$/, '')
  return `${cut.trimEnd()}…`
}

/** What was wished for, where the folders allow it. A mode that nobody has chosen gives way. */
function modeOf(body: JsonRecord, modes: WorkspaceModes): WorkspaceMode {
  const wished = MODES.find((mode) => mode === body.workspace_mode)
  if (!wished || modes.supported.includes(wished)) return wished ?? modes.default
  if (body.workspace_mode_is_default === true) return modes.default
  const reason = modes.reasons[wished]
  throw new Refusal(409, reason?.text ?? '', reason?.code, reason?.folder)
}

const MODES = ['in_place', 'worktree'] as const

async function folderOf(
  { id, name, path, baseBranch }: Source,
  { repository_root: root, revision, branch, dirty }: Inspection,
  mode: WorkspaceMode,
  setup: RepositorySetup,
): Promise<TaskFolder> {
  const isCopy = mode === 'worktree'
  const wanted = isCopy ? (setup.base_branches[id] ?? baseBranch) : null
  return {
    folder_id: id,
    folder_name: plainFileName(name),
    source_path: path,
    workspace_path: isCopy ? '' : path,
    workspace_kind: isCopy ? 'git_worktree' : 'direct_folder',
    repository_root: root,
    base_revision: wanted ? await revisionOf(path, wanted) : revision,
    base_branch: wanted ?? branch,
    task_branch: null,
    source_dirty: dirty,
    known_filters: await marksOfFilters(path),
  }
}

/** A task never works on a branch of the person's own. */
async function checkBranch(name: string | null, sources: readonly Source[]) {
  if (name === null) return
  for (const { path } of sources) {
    await checkBranchName(path, name)
    const known = await askGit(path, ['rev-parse', '-q', '--verify', `refs/heads/${name}`])
    if (known) throw new Refusal(409, `There is a branch ${name} already. Choose another name.`)
  }
}

/** A branch that is here, or was fetched. */
async function revisionOf(path: string, branch: string) {
  for (const place of ['refs/heads', 'refs/remotes/origin']) {
    const found = await askGit(path, ['rev-parse', '-q', '--verify', `${place}/${branch}`])
    if (found) return found
  }
  throw new Refusal(409, `There is no branch ${branch} in ${path}.`)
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

export function branchNameFor(title: string, id: string, folders: readonly TaskFolder[]) {
  const words = title
    .normalize('NFKD')
    .replaceAll(/\p{M}/gu, '')
    .toLowerCase()
    .match(/[a-z0-9]+/g) ?? ['task']
  return ownBranchName(`${words.slice(0, 5).join('-')}-${id.slice(0, 8)}`, folders)
}

function setupOf(value: unknown): RepositorySetup {
  const given = asRecord(value)
  const bases = isRecord(given.base_branches) ? Object.entries(given.base_branches) : []
  return {
    branch: textOrNull(given.branch),
    base_branches: Object.fromEntries(bases.map(([id, branch]) => [id, asText(branch)])),
    include_local_changes: given.include_local_changes === true,
  }
}
