import type { CodeTaskComposerProps } from './CodeTaskComposer'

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
    props.commands,
    props.referenceRequest?.id,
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
