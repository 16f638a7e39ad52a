import type { AgentCommand } from '../../api/coding/records/computers'
import type { CodingSession, PromptReference } from '../../api/coding/records/session'
import type { ComposerDelivery, Planning, TaskMode } from './composer-state'
import type { PermissionLevel } from './parts/permissions'

type References = readonly PromptReference[]

export interface CodeTaskComposerProps {
  readonly session: CodingSession
  /** Something is being done to the task. */
  readonly busy: boolean
  readonly planning: Planning
  /** Each of these fails where the prompt did not arrive: then it is in the composer again. */
  readonly onSend: (
    prompt: string,
    delivery: ComposerDelivery,
    references: References,
  ) => Promise<unknown>
  /** Begins a turn that plans where the last one built, or the other way round. */
  readonly onModeSend: (prompt: string, mode: TaskMode, references: References) => Promise<unknown>
  readonly onStop: () => void
  /** What the agent offers behind a slash, as far as the task allows it. */
  readonly commands: readonly AgentCommand[]
  /** For those that the App itself carries out. */
  readonly onClientCommand: (command: AgentCommand) => void
  readonly onPermissionChange: (level: PermissionLevel) => void
  /** Earlier prompts, the newest first. */
  readonly history: readonly string[]
}

/** While the agent works its task changes many times a second, and little of that concerns the composer. */
export function sameComposerProps(
  before: CodeTaskComposerProps,
  now: CodeTaskComposerProps,
): boolean {
  const seen = seenBy(now)
  return seenBy(before).every((value, index) => Object.is(value, seen[index]))
}

function seenBy({ session, planning, history, ...props }: CodeTaskComposerProps) {
  const { pending_question: question, pending_approval: approval } = session
  return [
    props.busy,
    props.commands.map(({ name }) => name).join('\n'),
    planning.isSupported,
    planning.isLoading,
    session.id,
    session.status,
    session.run_status,
    session.engine_id,
    session.project_id,
    session.permission_mode,
    session.task_mode,
    session.workspace_path,
    question?.id,
    approval?.id,
    // A turn in another mode is refused when more has happened than the person saw.
    planning.isSupported && session.status !== 'running' && session.event_count,
    session.queued_instructions.map(({ id }) => id).join('\n'),
    history.join('\n'),
  ]
}
