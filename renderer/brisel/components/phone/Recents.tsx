import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button } from '../../../ui'
import { isAsking } from '../../lib/turn/open-question'
import { selectTask } from '../../state/navigation'
import { selection } from '../../state/store/selection'
import { listedTasks } from '../../state/store/tasks'
import { useRunning } from '../../state/store/work'
import { TaskState } from '../shell/sidebar/TaskState'
import '../shell/sidebar/sidebar.css'

const FIRST = 4

interface RecentsProps {
  readonly showsAll: boolean
  readonly onShowAll: (showsAll: boolean) => void
}

export function Recents({ showsAll, onShowAll }: RecentsProps) {
  const t = useTexts('shell')
  const tasks = useStore(listedTasks)
  const isRunning = useRunning()
  const { route, activeTaskId } = useStore(selection)
  if (tasks.length === 0) return null
  return (
    <section aria-labelledby="drawer-recents">
      <div className="nav-heading">
        <h2 id="drawer-recents">{t('mobile.recents')}</h2>
        {tasks.length > FIRST && (
          <Button
            variant="subtle"
            size="sm"
            aria-expanded={showsAll}
            onClick={() => onShowAll(!showsAll)}
          >
            {showsAll ? t('mobile.showFewer') : t('mobile.seeAllCount', { count: tasks.length })}
          </Button>
        )}
      </div>
      {(showsAll ? tasks : tasks.slice(0, FIRST)).map((task) => (
        <button
          key={task.id}
          type="button"
          className="nav-row task"
          aria-current={route === 'task' && task.id === activeTaskId ? 'page' : undefined}
          onClick={() => selectTask(task.id)}
        >
          <span className="cut">{task.title || t('mobile.untitledTask')}</span>
          <TaskState isAsking={isAsking(task)} isActive={isRunning(task.id)} />
        </button>
      ))}
    </section>
  )
}
