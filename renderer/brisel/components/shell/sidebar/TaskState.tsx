/*
 * Marks the end of a task's row with a question icon when its agent asks, with a dot when it
 * works, and with nothing otherwise. Each mark carries its meaning as text too, since the icon
 * alone says little.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Icon, RunningDot } from '../../../../ui'
import { agentLabel } from '../../../state/store/server'
import './sidebar.css'

interface TaskStateProps {
  /** The agent waits for the person. */
  readonly isAsking: boolean
  readonly isActive?: boolean
}

/** Marks a task in a list whose agent asks or works. */
export function TaskState({ isAsking, isActive = false }: TaskStateProps) {
  const t = useTexts('shell')
  const agent = useStore(agentLabel)
  const question = useTexts('projects')('messages.responseStream.questionForYou')
  // Asking is checked first, so a task that both runs and waits for an answer shows the question.
  // The dot would hide that the person has to act.
  if (isAsking) {
    return (
      <span className="task-trailing is-asking" title={question}>
        <Icon of="help" size={14} />
        <span className="unseen">{question}</span>
      </span>
    )
  }
  return isActive ? (
    <span className="task-trailing" title={t('sidebar.agentWorking', { agent })}>
      <RunningDot />
      <span className="unseen">{t('sidebar.active')}</span>
    </span>
  ) : null
}
