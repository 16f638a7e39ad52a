/*
 * Draws one coding task as an item of the collection list: title, project, state, time and a menu
 * of actions. Everything is derived from the task on each render, and the component holds no
 * state. Opening the task, opening its project and the menu entries are left to the callbacks of
 * the list around it.
 */
import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import type { MenuEntry } from '../../../ui'
import type { CodingSession } from '../../api/coding/records/session'
import { ListItem, StatusDot } from '../../components/collection/items'
import { MoreActionsMenu } from '../../components/collection/MoreActionsMenu'
import { ProjectChip } from '../../components/task-rows/ProjectChip'
import { formatCodeRelativeTime } from '../../lib/code-tasks/relative-time'
import { describeCodeTaskStatus } from '../../lib/code-tasks/status'

/** A state shows only where something runs, waits or failed. */
const SHOWN_TONES = ['accent', 'warning', 'danger'] as const

interface CodeTaskRowProps {
  readonly task: CodingSession
  /** Its project's name; null where all tasks are of one project. */
  readonly project: string | null
  /**
   * A function and not a list, so the entries can be made from the state at the time they are
   * asked for.
   */
  readonly menu: () => readonly MenuEntry[]
  readonly onOpen: (id: string) => void
  /**
   * Called with the task's own project id; a task without one shows plain words in place of the
   * chip.
   */
  readonly onOpenProject: (projectId: string) => void
}

export function CodeTaskRow({ task, project, menu, onOpen, onOpenProject }: CodeTaskRowProps) {
  const t = useTexts('code')
  // The row's relative time would otherwise stay at what it was when last drawn.
  usePassingTime()
  const { project_id: projectId, updated_at: updatedAt } = task
  const status = describeCodeTaskStatus(task)
  // Looking the tone up in the list also narrows its type to the three that the dot is given. With
  // another tone, or no status, the result is undefined and the span stays empty but present, so
  // the number of cells does not depend on the state.
  const tone = SHOWN_TONES.find((one) => one === status?.tone)
  return (
    <ListItem
      title={task.title || t('sidebarSessions.untitled')}
      onActivate={() => onOpen(task.id)}
      meta={
        <>
          {project !== null && (
            <span>
              {projectId ? (
                <ProjectChip name={project} onOpen={() => onOpenProject(projectId)} />
              ) : (
                t('sidebarSessions.noProject')
              )}
            </span>
          )}
          <span>{tone && <StatusDot tone={tone}>{status?.label}</StatusDot>}</span>
          <time className="time-ago" dateTime={updatedAt}>
            {formatCodeRelativeTime(updatedAt)}
          </time>
        </>
      }
      actions={
        <MoreActionsMenu
          label={t('sidebarSessions.actionsFor', {
            name: task.title || t('sidebarSessions.untitledLower'),
          })}
          items={menu}
        />
      }
    />
  )
}
