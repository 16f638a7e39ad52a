import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon, Kbd } from '../../../ui'
import { shortcutLabel } from '../../components/shell/shortcut-label'
import { NavRow } from '../../components/shell/sidebar/NavRow'
import { settings } from '../../state/data/settings'
import { codeNavigation, type CodeRoute } from '../data/navigation'
import { useCodeTasks } from '../data/use-code-task-list'
import { CodeSidebarSessions } from '../tasks/CodeSidebarSessions'
import { codeTaskOperations } from '../tasks/task-operations'
import { codeScreens } from './parts'
import { showCodeRoute, showCodeTask, startCodeTask } from '../places/steps'
import '../../components/shell/sidebar/sidebar.css'

/** The sidebar of the workspace for code: its screens and its tasks. */
export function CodeNavigation() {
  const t = useTexts('shell')
  const { selectedId, isNewTask, route: shown } = useStore(codeNavigation)
  const { tasks, loading, error } = useCodeTasks()
  return (
    <>
      <div className="sidebar-top">
        <button type="button" className="new-task" onClick={startCodeTask}>
          <Icon of="plus" />
          {t('sidebar.newCodeTask')}
          <Kbd>{shortcutLabel('N')}</Kbd>
        </button>
      </div>
      <nav className="nav" aria-label={t('workspace.label')}>
        {Object.entries(codeScreens).map(([route, { label, icon }]) => (
          <NavRow
            key={route}
            icon={icon}
            label={t(label)}
            active={route === shown}
            onClick={() => showCodeRoute(route as CodeRoute)}
          />
        ))}
      </nav>
      <CodeSidebarSessions
        sessions={tasks}
        selectedId={isNewTask || shown ? null : selectedId}
        isKnown={!loading && error === ''}
        showCounters={useStore(settings).showCounters === true}
        onSelect={showCodeTask}
        {...codeTaskOperations}
      />
    </>
  )
}
