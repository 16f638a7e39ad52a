/*
 * Feeds the task list from the stores and turns its callbacks into navigation steps. Tasks and
 * projects load separately, but the view gets one loading flag and one error for both.
 */
import { useStore } from '../../../lib/store'
import { codeNavigation } from '../data/navigation'
import { loadCodeProjects, selectCodeProject, useKnownProjects } from '../data/use-code-projects'
import { retryCodeTasks, useCodeTasks } from '../data/use-code-task-list'
import { CodeTasksView } from '../tasks/CodeTasksView'
import { codeTaskOperations } from '../tasks/task-operations'
import { askToDeleteProject, openProjectSettings } from '../places/project-dialog'
import { showCodeRoute, showCodeTask, startCodeTask } from '../places/steps'

/** The coding tasks of one project, or of all. */
export function TasksScreen() {
  // Also the key of the view, so another project mounts it anew and drops its local state.
  const { tasksProjectId } = useStore(codeNavigation)
  const { tasks, loading, error } = useCodeTasks()
  const known = useKnownProjects()
  return (
    <CodeTasksView
      key={tasksProjectId}
      sessions={tasks}
      projects={known.projects}
      projectId={tasksProjectId}
      loading={loading || known.loading}
      error={error || known.error}
      onOpen={showCodeTask}
      onOpenProject={(id) => showCodeRoute('tasks', id)}
      onNewTask={(id) => {
        // Comes before the start of the task; null leaves the selected project as it is.
        if (id !== null) selectCodeProject(id)
        startCodeTask()
      }}
      onEditProject={openProjectSettings}
      onDeleteProject={askToDeleteProject}
      onBack={() => showCodeRoute('projects')}
      onRetry={() => {
        // The joined error does not tell which of the two failed, so both load again.
        void retryCodeTasks()
        void loadCodeProjects()
      }}
      taskActions={codeTaskOperations}
    />
  )
}
