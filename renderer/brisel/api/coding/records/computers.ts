/*
 * Describes computers, the engines on them, folders and the choices for where a task may work.
 * Each reader is built from a shape, and the exported type is derived from the reader, so adding a
 * field to the shape also changes the type. `all` gives several names the same reader. Texts meant
 * for people use `said`, while ids, codes and states use `text`.
 */
import { all, flag, listOf, maybe, number, only, recordOf, said, text, texts } from '../../readers'

/**
 * `max_concurrent_runs` may be missing. A caller has to treat that apart from 0 when it compares
 * it with `active_run_count`.
 */
export const readComputer = recordOf({
  ...all(text, 'id', 'name', 'status'),
  is_local: flag,
  active_run_count: number,
  last_seen_at: maybe(text),
  capabilities: recordOf({
    ...all(text, 'platform', 'architecture', 'runtime_version'),
    ...all(texts, 'agent_engines', 'shells'),
    ...all(flag, 'has_git', 'has_terminal', 'supports_local_folders'),
    max_concurrent_runs: maybe(number),
  }),
})
export type CodeComputer = ReturnType<typeof readComputer>

const readCommand = recordOf({
  ...all(text, 'name', 'argument_hint', 'action'),
  ...all(said, 'label', 'description'),
  client_action: maybe(text),
})
/** What the person may type after a slash. Those whose action is `client` the app carries out. */
export type AgentCommand = ReturnType<typeof readCommand>

/**
 * `available` and `reason` are read independently, so code that shows a reason has to allow for
 * its absence. `features.planning` is an optional text and not a flag.
 */
export const readEngine = recordOf({
  id: text,
  label: said,
  adapter_version: maybe(text),
  ...all(flag, 'available', 'supports_steering', 'supports_approvals', 'supports_reasoning'),
  ...all(flag, 'supports_diff_events', 'supports_models', 'supports_terminal'),
  reason: maybe(said),
  features: recordOf({ planning: maybe(text) }),
  commands: listOf(readCommand),
})
export type CodingEngine = ReturnType<typeof readEngine>

/** What a folder is. */
export const readInspection = recordOf({
  path: text,
  ...all(flag, 'exists', 'is_directory', 'is_git', 'dirty'),
  ...all(maybe(text), 'repository_root', 'branch', 'revision'),
})

/**
 * For each of the two modes there is a code, a folder and a reason, and each of them may be
 * missing. The code and folder are plain text for the program; the reason is for people.
 */
export const readWorkspaceModes = recordOf({
  supported: texts,
  default: text,
  can_initialize_git: flag,
  ...all(maybe(text), 'worktree_unavailable_code', 'worktree_unavailable_folder'),
  ...all(maybe(text), 'in_place_unavailable_code', 'in_place_unavailable_folder'),
  ...all(maybe(said), 'worktree_unavailable_reason', 'in_place_unavailable_reason'),
})
export type WorkspaceModeOptions = ReturnType<typeof readWorkspaceModes>

/**
 * Holds a full computer record, so the choice can be shown without a second lookup.
 */
export const readRecoveryOption = recordOf({
  computer: readComputer,
  mode: text,
  ...all(flag, 'preserves_workspace_changes', 'recommended'),
  detail: said,
})
export type RecoveryOption = ReturnType<typeof readRecoveryOption>

/**
 * The list is found under `options`, not under `items`, so `itemsOf` would not fit here.
 */
export const readRecoveryOptions = only('options', listOf(readRecoveryOption))

/**
 * `total_bytes` is read from the answer and not summed from the items, so the two need not agree.
 */
export const readWorkspaceUsage = recordOf({
  items: listOf(recordOf({ session_id: text, bytes: number, recovery_bytes: number })),
  total_bytes: number,
  measuring: flag,
})
export type WorkspaceUsage = ReturnType<typeof readWorkspaceUsage>
