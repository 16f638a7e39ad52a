/*
 * Draws one project for the projects list, as a card or as a row with the same contents. Store
 * values such as pins, running tasks and deletion are read here by hooks, while the project, its
 * tasks and the view come as props. Because the item is memoised, it redraws only when one of
 * these changes. Renaming and deleting each switch off some of the controls, so that two actions
 * do not overlap on one item.
 */
import { memo, useState, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { useStore } from '../../../lib/store'
import { cx, Icon } from '../../../ui'
import { ItemButton } from '../../components/collection/ItemButton'
import { ItemActions, ItemCard, ListItem, StatusDot } from '../../components/collection/items'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { RenameField } from '../../components/common/RenameField'
import { ResourceAttribution } from '../../components/collection/ResourceAttribution'
import type { CollectionView } from '../../components/collection/use-collection-view'
import { projectMenu } from '../../components/project/project-menu'
import { isProjectActive, lastProjectTask } from '../../lib/project-facts'
import { projectDisplayName } from '../../lib/project-names'
import { isGeneralProject, type ProjectRecord } from '../../lib/projects'
import { relativeTimeAgo } from '../../lib/relative-time'
import type { TaskRecord } from '../../lib/turn/types'
import { renameProject, useIsDeleting } from '../../state/actions/projects'
import { pinKey, pinnedProjects, togglePinnedProject } from '../../state/data/pinned-projects'
import { openProject } from '../../state/navigation'
import { useRunning } from '../../state/store/work'
import { useProjectCounts } from './use-project-counts'
import './projects.css'

interface ProjectItemProps {
  readonly project: ProjectRecord
  readonly tasks: readonly TaskRecord[]
  readonly view: CollectionView
}

/** A project as a card or as a row. */
export const ProjectItem = memo(function ProjectItem({ project, tasks, view }: ProjectItemProps) {
  const t = useTexts('projects')
  // While true, the title is a field, the item is marked as selected, the pin is hidden and
  // onActivate is undefined, so a click into the field does not open the project.
  const [isRenaming, setIsRenaming] = useState(false)
  const isDeleting = useIsDeleting(project)
  const name = projectDisplayName(project)
  // Both take the same props. They are picked, not created, here: a component made during render
  // would be new each time and lose its state.
  const Item = view === 'grid' ? ItemCard : ListItem
  // An empty name or null ends the renaming without a change.
  const rename = (next: string | null) => {
    setIsRenaming(false)
    if (next) void renameProject(project, next)
  }
  return (
    <Item
      className="project"
      leading={<Icon of="folder" />}
      title={
        isRenaming ? (
          <RenameField name={name} label={t('projectsView.menu.rename')} onDone={rename} />
        ) : (
          name
        )
      }
      busy={isDeleting}
      selected={isRenaming}
      onActivate={isRenaming ? undefined : () => openProject(project)}
      badges={!isDeleting && !isRenaming && <PinButton project={project} />}
      actions={
        !isDeleting &&
        !isGeneralProject(project.name) && (
          <MoreActionsMenu
            label={t('projectCard.menu')}
            about={name}
            items={() => projectMenu(project, { onRename: () => setIsRenaming(true) })}
          />
        )
      }
      description={<Description {...{ project, tasks, isDeleting }} />}
      meta={<Facts project={project} tasks={tasks} />}
    />
  )
})

/**
 * Looks the project up by pinKey, as the list does for sorting and counting, so all three agree on
 * what is pinned.
 */
function PinButton({ project }: Pick<ProjectItemProps, 'project'>) {
  const t = useTexts('projects')
  const isPinned = useStore(pinnedProjects).has(pinKey(project))
  return (
    <ItemActions>
      <ItemButton
        of="pin"
        iconSize={12}
        className={cx('project-pin', isPinned && 'is-pinned')}
        label={t(isPinned ? 'projectCard.unpin' : 'projectCard.pin')}
        aria-description={project.name}
        aria-pressed={isPinned}
        onClick={() => togglePinnedProject(project)}
      />
    </ItemActions>
  )
}

interface DescriptionProps extends Omit<ProjectItemProps, 'view'> {
  readonly isDeleting: boolean
}

/**
 * The order of the cases matters: deletion hides everything else, and a shared project shows its
 * read-only text even if it has tasks. Only then comes the last task's title, with a substitute
 * text if that is empty.
 */
function Description({ project, tasks, isDeleting }: DescriptionProps): ReactNode {
  const t = useTexts('projects')
  if (isDeleting) return t('projectCard.deleting')
  if (project.shared) return t('projectCard.sharedReadOnly')
  const last = lastProjectTask(tasks)
  if (!last) return <em>{t('projectCard.noActivity')}</em>
  return last.title || t('projectCard.untitledTask')
}

/** When something last happened there, and how much there is of everything. */
function Facts({ project, tasks }: Omit<ProjectItemProps, 'view'>) {
  // The relative time below changes with the clock although no prop does, and the memo above would
  // not redraw the item for that.
  usePassingTime()
  const t = useTexts('projects')
  const isRunning = useRunning()
  const counts = useProjectCounts(project, tasks)
  const last = lastProjectTask(tasks)
  // Falls back step by step: the relative time, the task's subtitle if there is no such time, and
  // a dash if that is empty or there is no task.
  const time = (last && (relativeTimeAgo(last.updatedAt) ?? last.subtitle)) || '—'
  // With three tasks of which one runs this is 1: an active project then gets the accent dot and
  // the running count is added after the time. At 0 an active project has the success dot and no
  // count.
  const running = tasks.filter(({ id }) => isRunning(id)).length
  return (
    <div className="project-facts">
      {project.shared && <SharedProjectReference project={project} />}
      <ResourceAttribution resource={project} />
      <p>
        {isProjectActive(tasks, running) ? (
          <StatusDot tone={running > 0 ? 'accent' : 'success'}>{time}</StatusDot>
        ) : (
          time
        )}
        {running > 0 && (
          <>
            {' · '}
            <span className="project-running">{t('projectCard.running', { count: running })}</span>
          </>
        )}
      </p>
      {counts.length > 0 && (
        <p className="project-counts">
          {counts.map(([key, count]) => (
            <span key={key}>{t(`projectCard.stats.${key}`, { count })}</span>
          ))}
        </p>
      )}
    </div>
  )
}

/**
 * Taken from the end of the id: "project-12345678" is shown as "12345678". A shorter id appears
 * whole, and the title carries the full one in any case.
 */
const SHOWN_ID_LENGTH = 8

/** Tells projects of the same name apart, whoever shares them. */
export function SharedProjectReference({ project: { id } }: Pick<ProjectItemProps, 'project'>) {
  const t = useTexts('projects')
  // Stands after the hook because React needs the same hooks on every render.
  if (!id) return null
  return (
    <p className="mono" title={t('sharedProjectReference.title', { id })}>
      {t('sharedProjectReference.label', { id: id.slice(-SHOWN_ID_LENGTH) })}
    </p>
  )
}
