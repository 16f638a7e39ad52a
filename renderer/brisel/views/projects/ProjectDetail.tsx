/*
 * Shows the page of one project: a head with breadcrumb, rename field and menu, then a composer
 * and the project's tasks, newest first. The tasks are picked from the store's whole list, so a
 * new or changed task appears without a reload here. What is sent from the composer starts a task
 * in this project, by one of two routes that depend on the chosen harness. Renaming is state of
 * the head alone and does not redraw the composer.
 */
import { useMemo, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { BrowserShortcutButton } from '../../components/browser/BrowserShortcutButton'
import { ResourceAttribution } from '../../components/collection/ResourceAttribution'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { RenameField } from '../../components/common/RenameField'
import { Composer } from '../../components/composer/Composer'
import { projectMenu } from '../../components/project/project-menu'
import { RailToggle } from '../../components/rail/RailToggle'
import {
  BreadcrumbButton,
  BreadcrumbCurrent,
  BreadcrumbSeparator,
} from '../../components/shell/Breadcrumbs'
import { ProjectTaskList } from '../../components/task-rows/ProjectTaskList'
import { taskTime } from '../../components/task-rows/task-entries'
import { indexProjectTasks } from '../../lib/project-facts'
import { projectDisplayName } from '../../lib/project-names'
import { isGeneralProject, type ProjectRecord } from '../../lib/projects'
import { timeOf } from '../../lib/relative-time'
import { renameProject, useIsDeleting } from '../../state/actions/projects'
import { navigateTo } from '../../state/navigation'
import { startCodingTask } from '../../state/send/start-coding-task'
import { sendFromComposer } from '../../state/send/start-task'
import { newTaskHarness } from '../../state/store/new-task-harness'
import { listedTasks } from '../../state/store/tasks'
import '../../components/shell/app-shell.css'
import './project-detail.css'

interface ProjectDetailProps {
  readonly project: ProjectRecord
}

/** One project: a composer for its next task, and its tasks. */
export function ProjectDetail({ project }: ProjectDetailProps) {
  const t = useTexts('projects')
  const tasks = useStore(listedTasks)
  // Newest first: for times 100 and 300 the comparison gives 300 - 100 = 200, which is positive,
  // so the later task moves ahead. toSorted returns a new array and leaves the one from the index
  // as it was. The memo saves indexing all tasks again on renders where neither they nor the
  // project changed.
  const own = useMemo(
    () =>
      indexProjectTasks(tasks)(project).toSorted(
        (one, other) => timeOf(taskTime(other)) - timeOf(taskTime(one)),
      ),
    [tasks, project],
  )
  // The harness is read with get() at the moment of sending, so the latest choice counts though
  // this component does not subscribe to it. On the other route the project is spread in last and
  // wins over one in the options.
  return (
    <div className="project-detail">
      <Head project={project} />
      <div className="project-scroller">
        <div className="project-page">
          <ResourceAttribution resource={project} className="project-attribution" />
          <Composer
            startsFocused
            project={project}
            placeholder={t('projectsView.composerPlaceholder', {
              project: projectDisplayName(project),
            })}
            onSend={(text, options) =>
              newTaskHarness.get() === 'claude-code'
                ? startCodingTask(text, project)
                : sendFromComposer(text, { ...options, project })
            }
          />
          <ProjectTaskList tasks={own} />
        </div>
      </div>
    </div>
  )
}

/** Where it lies, and what can be done with it. */
function Head({ project }: ProjectDetailProps) {
  const t = useTexts('projects')
  // Swaps the title for the field and hides the menu while the field is open.
  const [isRenaming, setIsRenaming] = useState(false)
  const isDeleting = useIsDeleting(project)
  const name = projectDisplayName(project)
  // Called by the field when it is done. Null or an empty name only closes it. The field closes
  // before the renaming has finished, as the promise is not awaited.
  const rename = (next: string | null) => {
    setIsRenaming(false)
    if (next) void renameProject(project, next)
  }
  // The menu is left out while renaming or deleting, and for the general project at any time. Its
  // entries come from a function, so they are built when the menu asks for them.
  return (
    <header className="screen-head project-head">
      <BreadcrumbButton
        label={t('projectsView.title')}
        title={t('projectsView.allProjects')}
        onClick={() => navigateTo('projects')}
      />
      <BreadcrumbSeparator />
      {isRenaming ? (
        <RenameField
          name={name}
          label={t('projectsView.menu.rename')}
          className="project-name-field"
          onDone={rename}
        />
      ) : (
        <h1 className="project-title">
          <BreadcrumbCurrent label={name} />
        </h1>
      )}
      {isDeleting && <output className="project-deleting">{t('projectsView.deleting')}</output>}
      {!isRenaming && !isDeleting && !isGeneralProject(project.name) && (
        <MoreActionsMenu
          label={t('projectsView.projectMenu')}
          align="start"
          items={() =>
            projectMenu(project, { isOnItsPage: true, onRename: () => setIsRenaming(true) })
          }
        />
      )}
      <BrowserShortcutButton />
      <RailToggle />
    </header>
  )
}
