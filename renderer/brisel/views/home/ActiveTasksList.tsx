import { useId, useMemo, useSyncExternalStore } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon, RunningDot } from '../../../ui'
import { isAsking } from '../../lib/turn/open-question'
import type { TaskRecord } from '../../lib/turn/types'
import { selectTask } from '../../state/navigation'
import { changeTask, findTask, listedTasks, tasks } from '../../state/store/tasks'
import './home.css'

const isActive = ({ status }: TaskRecord): boolean => status === 'active'

export function useActiveTasks(): readonly TaskRecord[] {
  const listed = useStore(listedTasks)
  return useMemo(() => listed.filter(isActive), [listed])
}

function clearActive(): void {
  for (const { id } of listedTasks.get().filter(isActive)) {
    changeTask(id, (task) => ({ ...task, status: 'idle' }))
  }
}

/** The tasks that the agent works on, or waits in. */
export function ActiveTasksList() {
  const active = useActiveTasks()
  const t = useTexts('shell')
  const listId = useId()
  if (active.length === 0) return null
  return (
    <section className="active-tasks" aria-label={t('home.active')}>
      <div className="active-head">
        <h2 className="home-heading">{t('home.active')}</h2>
        <Button variant="subtle" size="xs" onClick={clearActive}>
          {t('home.clearActive')}
        </Button>
      </div>
      {active.map((task) => (
        <ActiveTask key={task.id} task={task} describedBy={`${listId}-${task.id}`} />
      ))}
    </section>
  )
}

/** What the agent does there right now, as far as this window follows it. */
const useCurrentStep = (taskId: string): string | undefined =>
  useSyncExternalStore(
    tasks.subscribe,
    () =>
      findTask(taskId)
        ?.messages.findLast(({ role }) => role === '_streaming')
        ?.steps?.findLast(({ status }) => status === 'in_progress')?.label,
  )

interface ActiveTaskProps {
  readonly task: TaskRecord
  readonly describedBy: string
}

function ActiveTask({ task, describedBy }: ActiveTaskProps) {
  const question = useTexts('projects')('messages.responseStream.questionForYou')
  const { id, title, subtitle } = task
  const isWaiting = isAsking(task)
  const step = useCurrentStep(id)
  return (
    <button
      type="button"
      className="active-task"
      aria-describedby={describedBy}
      title={title}
      onClick={() => selectTask(id)}
    >
      {isWaiting ? <Icon of="help" size={14} className="active-question" /> : <RunningDot />}
      <span className="active-title cut">{title}</span>
      <span id={describedBy} className="active-subtitle cut" aria-hidden="true">
        {isWaiting ? question : step || subtitle}
      </span>
      <Icon of="chevRight" size={14} />
    </button>
  )
}
