import { useId, useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon, RunningDot } from '../../../ui'
import { isAsking } from '../../lib/turn/open-question'
import type { TaskRecord } from '../../lib/turn/types'
import { selectTask } from '../../state/navigation'
import { changeTask, listedTasks } from '../../state/store/tasks'
import './home.css'

const isActive = ({ status }: TaskRecord): boolean => status === 'active'

export function useActiveTasks(): readonly TaskRecord[] {
  const tasks = useStore(listedTasks)
  return useMemo(() => tasks.filter(isActive), [tasks])
}

function clearActive(): void {
  for (const { id } of listedTasks.get().filter(isActive)) {
    changeTask(id, (task) => ({ ...task, status: 'idle' }))
  }
}

/** The tasks that the agent works on, or waits in. */
export function ActiveTasksList() {
  const tasks = useActiveTasks()
  const t = useTexts('shell')
  const listId = useId()
  if (tasks.length === 0) return null
  return (
    <section className="active-tasks" aria-label={t('home.active')}>
      <div className="active-head">
        <h2 className="home-heading">{t('home.active')}</h2>
        <Button variant="subtle" size="xs" onClick={clearActive}>
          {t('home.clearActive')}
        </Button>
      </div>
      {tasks.map((task) => (
        <ActiveTask key={task.id} task={task} describedBy={`${listId}-${task.id}`} />
      ))}
    </section>
  )
}

interface ActiveTaskProps {
  readonly task: TaskRecord
  readonly describedBy: string
}

function ActiveTask({ task, describedBy }: ActiveTaskProps) {
  const question = useTexts('projects')('messages.responseStream.questionForYou')
  const { id, title, subtitle } = task
  const isWaiting = isAsking(task)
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
        {isWaiting ? question : subtitle}
      </span>
      <Icon of="chevRight" size={14} />
    </button>
  )
}
