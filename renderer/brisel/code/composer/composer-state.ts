/** What the composer of a coding task can do right now, and why not more. */
import type { PlainTextKey } from '../../../lib/i18n'
import type { CodingSession } from '../../api/coding/records/session'
import { isRecoverable, taskNeverStarted } from '../../lib/code-tasks/run-state'
import { isCodeTaskActive } from '../../lib/code-tasks/status'

export type TaskMode = 'build' | 'plan'
/** A turn of its own, something for after the turn at work, or a word to the agent at once. */
export type ComposerDelivery = 'turn' | 'queue' | 'steer'

export interface Planning {
  /** The agent can be asked for a plan first. */
  readonly isSupported: boolean
  /** Nobody knows yet. */
  readonly isLoading: boolean
}

export interface ComposerState {
  readonly isRunning: boolean
  /** The agent has asked something, or may not go on without leave. */
  readonly isWaiting: boolean
  readonly canChangeMode: boolean
  readonly mode: TaskMode
  readonly isModeChanged: boolean
  readonly hasNotStarted: boolean
  /** Nothing can be sent. */
  readonly isBlocked: boolean
  readonly modeNote?: PlainTextKey<'code'>
}

const modeOf = ({ task_mode: mode }: CodingSession): TaskMode =>
  mode === 'plan' ? 'plan' : 'build'

/** @param chosen the mode that the person picked for the next turn */
export function composerState(
  session: CodingSession,
  planning: Planning,
  chosen: TaskMode | undefined,
): ComposerState {
  const isRunning = isCodeTaskActive(session.status)
  const own = modeOf(session)
  const mode = isRunning ? own : (chosen ?? own)
  const isModeChanged = !isRunning && mode !== own
  const hasNotStarted = !isRunning && taskNeverStarted(session)
  const isModeUnavailable = isModeChanged && !planning.isSupported
  const isModeOpen = !isRunning && (planning.isLoading || isModeUnavailable)
  return {
    isRunning,
    isWaiting: Boolean(session.pending_question ?? session.pending_approval),
    canChangeMode: planning.isSupported,
    mode,
    isModeChanged,
    hasNotStarted,
    isBlocked: hasNotStarted || isModeOpen,
    modeNote:
      hasNotStarted || !isModeOpen
        ? undefined
        : planning.isLoading
          ? 'composer.checkingModes'
          : 'composer.modeUnavailable',
  }
}

/** What is sent now goes that way, whatever the person likes when the agent asks nothing. */
export const deliveryNow = (
  { isRunning, isWaiting }: ComposerState,
  liked: 'queue' | 'steer',
): ComposerDelivery => (isRunning ? (isWaiting ? 'queue' : liked) : 'turn')

export function placeholderKey(
  session: CodingSession,
  state: ComposerState,
  delivery: ComposerDelivery,
): PlainTextKey<'code'> {
  if (state.isRunning) {
    if (state.isWaiting) return 'composer.placeholder.queueWhileWaiting'
    return delivery === 'steer' ? 'composer.placeholder.steer' : 'composer.placeholder.followUp'
  }
  if (state.hasNotStarted) return 'composer.placeholder.notStarted'
  if (isRecoverable(session)) return 'composer.placeholder.recoverable'
  return state.mode === 'plan'
    ? 'composer.placeholder.refinePlan'
    : 'composer.placeholder.anotherChange'
}

/** What stands after the slash of a prompt that is nothing else. */
export const slashQueryOf = (prompt: string): string | null =>
  /^\/(\S*)$/.exec(prompt)?.[1]?.toLowerCase() ?? null

/** What stands after the at sign that a prompt ends with. */
export const mentionQueryOf = (prompt: string): string | null =>
  /(?:^|\s)@([^\s@]*)$/.exec(prompt)?.[1] ?? null

export const withMention = (prompt: string, name: string): string =>
  `${prompt.slice(0, prompt.lastIndexOf('@'))}@${name} `
