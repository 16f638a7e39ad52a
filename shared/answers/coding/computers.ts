import type { WorkspaceMode } from './session'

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

/** Who can do the work. */
export interface Engine {
  readonly id: string
  readonly label: string
  readonly adapter_version: string
  readonly available: boolean
  /** Why it can't work now. */
  readonly reason: string | null
  readonly supports_steering: boolean
  readonly supports_approvals: boolean
  readonly supports_reasoning: boolean
  readonly supports_diff_events: boolean
  readonly supports_models: boolean
  readonly supports_terminal: boolean
  readonly features: { readonly planning: 'supported' }
  readonly commands: readonly AgentCommand[]
}

/** What a person may type after a slash. */
export interface AgentCommand {
  readonly name: string
  readonly label: string
  readonly description: string
  readonly argument_hint: string
  readonly action: 'client' | 'agent'
  /** What the page does then. */
  readonly client_action?: 'fork' | 'controls' | 'terminal' | 'skills' | 'mcp'
}

/** A computer that tasks can run on. */
export interface Computer {
  readonly schema_version: 1
  readonly id: string
  readonly name: string
  readonly is_local: boolean
  readonly status: 'online' | 'offline'
  readonly last_seen_at: string
  readonly active_run_count: number
  readonly capabilities: {
    readonly platform: 'darwin' | 'windows' | 'linux'
    readonly architecture: string
    readonly runtime_version: string
    readonly protocol_versions: readonly number[]
    readonly agent_engines: readonly string[]
    readonly shells: readonly string[]
    readonly has_git: boolean
    readonly has_terminal: boolean
    readonly supports_local_folders: boolean
    /** Null for as many as people like. */
    readonly max_concurrent_runs: number | null
  }
}

/** Where a task may work, and why not elsewhere. */
export type WorkspaceModes = {
  readonly supported: readonly WorkspaceMode[]
  readonly default: WorkspaceMode
  readonly can_initialize_git: boolean
} & {
  readonly [Why in `${WorkspaceMode}_unavailable_${'code' | 'folder' | 'reason'}`]?: string | null
}

/** Where an interrupted task can go on. */
export interface RecoveryOption {
  readonly computer: Computer
  readonly mode: 'restore' | 'recreate'
  readonly preserves_workspace_changes: boolean
  readonly recommended: boolean
  readonly detail: string
}

/** The room that tasks take. */
export interface WorkspaceUsage {
  readonly items: readonly {
    readonly session_id: string
    readonly bytes: number
    readonly recovery_bytes: number
  }[]
  readonly total_bytes: number
  /** There is more to come. */
  readonly measuring: boolean
}
