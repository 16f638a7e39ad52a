import { flag, listOf, maybe, number, only, recordOf, said, text, texts } from '../../readers'

export const readComputer = recordOf({
  id: text,
  name: text,
  is_local: flag,
  status: text,
  active_run_count: number,
  last_seen_at: maybe(text),
  capabilities: recordOf({
    platform: text,
    architecture: text,
    runtime_version: text,
    agent_engines: texts,
    shells: texts,
    has_git: flag,
    has_terminal: flag,
    supports_local_folders: flag,
    max_concurrent_runs: number,
  }),
})
export type CodeComputer = ReturnType<typeof readComputer>

const readCommand = recordOf({
  name: text,
  label: said,
  description: said,
  argument_hint: text,
  action: text,
  client_action: maybe(text),
})
/** What the person may type after a slash. Those whose action is `client` the app carries out. */
export type AgentCommand = ReturnType<typeof readCommand>

export const readEngine = recordOf({
  id: text,
  label: said,
  adapter_version: maybe(text),
  available: flag,
  reason: maybe(said),
  supports_steering: flag,
  supports_approvals: flag,
  supports_reasoning: flag,
  supports_diff_events: flag,
  supports_models: flag,
  supports_terminal: flag,
  features: recordOf({ planning: maybe(text) }),
  commands: listOf(readCommand),
})
export type CodingEngine = ReturnType<typeof readEngine>

/** What a folder is. */
export const readInspection = recordOf({
  path: text,
  exists: flag,
  is_directory: flag,
  is_git: flag,
  repository_root: maybe(text),
  branch: maybe(text),
  revision: maybe(text),
  dirty: flag,
})

export const readWorkspaceModes = recordOf({
  supported: texts,
  default: text,
  can_initialize_git: flag,
  worktree_unavailable_code: maybe(text),
  worktree_unavailable_folder: maybe(text),
  worktree_unavailable_reason: maybe(said),
  in_place_unavailable_code: maybe(text),
  in_place_unavailable_folder: maybe(text),
  in_place_unavailable_reason: maybe(said),
})
/** Where a task may work, and why not elsewhere. */
export type WorkspaceModeOptions = ReturnType<typeof readWorkspaceModes>

export const readRecoveryOption = recordOf({
  computer: readComputer,
  mode: text,
  preserves_workspace_changes: flag,
  recommended: flag,
  detail: said,
})
export type RecoveryOption = ReturnType<typeof readRecoveryOption>

export const readRecoveryOptions = only('options', listOf(readRecoveryOption))

export const readWorkspaceUsage = recordOf({
  items: listOf(recordOf({ session_id: text, bytes: number, recovery_bytes: number })),
  total_bytes: number,
  measuring: flag,
})
/** The room that working copies take on this computer. */
export type WorkspaceUsage = ReturnType<typeof readWorkspaceUsage>
