import { useId } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, RunningDot } from '../../../ui'
import type { ActiveTask } from './home-props'

interface ActiveTasksListProps {
  readonly tasks: readonly ActiveTask[]
  readonly onSelect?: (id: string) => void
  readonly onClear?: () => void
}

export function ActiveTasksList({ tasks, onSelect, onClear }: ActiveTasksListProps) {
  const t = useTexts('shell')
  const question = useTexts('projects')('messages.responseStream.questionForYou')
  const listId = useId()
  if (tasks.length === 0) return null
  return (
    <section className="active-tasks" aria-label={t('home.active')}>
      <div className="active-head">
        <h2 className="home-heading">{t('home.active')}</h2>
        {onClear && (
          <Button variant="subtle" size="xs" onClick={onClear}>
            {t('home.clearActive')}
          </Button>
        )}
      </div>
      {tasks.map(({ id, title, subtitle, isAsking }) => (
        <button
          key={id}
          type="button"
          className="active-task"
          aria-describedby={`${listId}-${id}`}
          title={title}
          onClick={() => onSelect?.(id)}
        >
          {isAsking ? <Icon of="help" size={14} className="active-question" /> : <RunningDot />}
          <span className="active-title cut">{title}</span>
          <span id={`${listId}-${id}`} className="active-subtitle cut" aria-hidden="true">
            {isAsking ? question : subtitle}
          </span>
          <Icon of="chevRight" size={14} />
        </button>
      ))}
    </section>
  )
}
