/*
 * Puts into an unseen output element what a screen reader should say about a task: first that the
 * agent works, then how the turn ended. It compares the task and its live state with those of the
 * last drawing, and remembers whether a turn has run while it watched.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { formatStepDuration, personsTime } from '../../components/scratchpad/durations'
import { spokenAnswer } from '../../components/markdown/spoken-answer'
import { incompleteText } from '../../lib/turn/incomplete-text'
import type { TaskRecord } from '../../lib/turn/types'
import { SaidOnce } from '../../../ui'
import { agentLabel } from '../../state/store/server'

export interface TurnAnnouncerProps {
  readonly task: TaskRecord
}

/** Tells those who hear the page that the agent begins, and what it answers. Questions and failures speak up themselves. */
export function TurnAnnouncer({ task }: TurnAnnouncerProps) {
  const agent = useStore(agentLabel)
  const shell = useTexts('shell')
  const t = useTexts('chat')
  const isLive = task.messages.at(-1)?.role === '_streaming'
  // `hasRun` keeps old answers silent: a task opened with a finished answer starts with false, and
  // nothing is said.
  const [seen, setSeen] = useState({ taskId: task.id, isLive, hasRun: isLive })
  const isSameTask = seen.taskId === task.id || seen.taskId === task.renamedFrom
  // Setting state while drawing makes React draw again at once. The second time all three
  // conditions are false, so it ends there. A renamed task keeps its `hasRun`; another task starts
  // anew from `isLive`.
  if (!isSameTask || seen.isLive !== isLive || seen.taskId !== task.id) {
    setSeen({ taskId: task.id, isLive, hasRun: isLive || (isSameTask && seen.hasRun) })
  }
  const says = (): string => {
    if (isLive) return shell('sidebar.agentWorking', { agent })
    if (!seen.hasRun || !isSameTask) return ''
    const last = task.messages.at(-1)
    if (last?.role !== 'assistant') return ''
    const { startedAt, endedAt, steps = [], incompleteReason, content = '' } = last
    if (incompleteReason) return t(incompleteText(incompleteReason))
    // The steps' `personsTime` is taken off: 5000 ms between start and end, with 2000 of them the
    // person's, leave 3000. If either time is missing or 0, the duration is left empty.
    const duration =
      startedAt && endedAt ? formatStepDuration(endedAt - startedAt - personsTime(steps)) : null
    return `${t('thinking.workedFor', { duration: duration ?? '' })}. ${spokenAnswer(content)}`
  }
  // The key changes when a turn begins or ends, so `SaidOnce` is mounted anew and has something
  // new to say.
  return (
    <output className="unseen">
      <SaidOnce key={String(isLive)} says={says} />
    </output>
  )
}
