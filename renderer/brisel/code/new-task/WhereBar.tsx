/*
 * Lays out the choice of where a task works, followed by notes on what stands in the way of a
 * worktree or went wrong with git. A null project is the main switch: with a project the bar
 * offers its settings and repositories, without one a button to choose a folder. Folder, targets
 * and mode are all read from the one draft, and choices are handed back to it, except for the
 * project, which the parent changes. The work mode and the computer are shown in both cases.
 */
import { lastPart } from '../../../lib/last-part'
import { useTexts } from '../../../lib/i18n'
import { Button, Callout, cx, IconButton } from '../../../ui'
import type { CodeProject } from '../../api/coding/records/projects'
import type { NewTaskDraft } from './draft/use-new-task-draft'
import { TaskRepositoriesLauncher } from './drawer/TaskRepositoriesLauncher'
import { CodeProjectPicker } from './pickers/CodeProjectPicker'
import { ExecutionTargetPicker } from './pickers/ExecutionTargetPicker'
import { WorkspaceModePicker } from './pickers/WorkspaceModePicker'
import './new-task.css'

interface WhereBarProps {
  readonly draft: NewTaskDraft
  readonly projects: readonly CodeProject[]
  /**
   * Null means the task works in a single folder from draft.folder, not in the resources of a
   * project.
   */
  readonly project: CodeProject | null
  /** The task runs on this computer. */
  readonly isLocal: boolean
  readonly busy: boolean
  readonly onProjectChange: (projectId: string | null) => void
  /** The system's dialog has gone. */
  readonly onFolderAsked: () => void
  /**
   * The settings button shows only when this is given and a project is chosen.
   */
  readonly onOpenProjectSettings?: () => void
  readonly onCreateProject?: () => void
}

/** Where a task works: its project or folder, the way it works there, and the computer. */
export function WhereBar(props: WhereBarProps) {
  const { draft, projects, project, isLocal, busy, onOpenProjectSettings } = props
  // A loading mode hides the worktree note, so a reason from a check still under way is not shown.
  // The git error is not held back in this way.
  const { targets, mode } = draft
  const t = useTexts('code')
  // The launcher's key joins project and computer, so a change of either mounts it anew and drops
  // the state it held for the former pair. It waits for loading targets only while no computer is
  // known; a refresh with a computer already chosen leaves it usable. The computer picker gets
  // capableIds only with a project, since without one there are no resources to measure computers
  // against.
  return (
    <>
      <div className="new-task-where">
        <CodeProjectPicker
          projects={projects}
          value={project?.id ?? null}
          disabled={busy}
          onValueChange={props.onProjectChange}
          onCreateProject={props.onCreateProject}
        />
        {project && onOpenProjectSettings && (
          <IconButton
            of="settings"
            size="xs"
            label={t('newTask.editProject', { name: project.name })}
            disabled={busy}
            onClick={onOpenProjectSettings}
          />
        )}
        {!project && <FolderButton draft={draft} busy={busy} onAsked={props.onFolderAsked} />}
        {project && (
          <TaskRepositoriesLauncher
            key={JSON.stringify([project.id, targets.computerId])}
            project={project}
            targets={targets}
            setup={draft.setup}
            isLocal={isLocal}
            // Where it runs says what there is to choose.
            disabled={
              busy ||
              project.resources.length === 0 ||
              (targets.isLoading && targets.computerId === null)
            }
            onApply={draft.applySetup}
            onRefresh={draft.recheckFolders}
          />
        )}
        <WorkPlace
          draft={draft}
          count={project ? targets.resourceIds.length : 1}
          disabled={busy || (project !== null && (targets.isLoading || mode.isLoading))}
        />
        <ExecutionTargetPicker
          computers={targets.allComputers}
          value={targets.computerId}
          onValueChange={targets.setComputerId}
          disabled={busy}
          loading={targets.isLoading}
          isLocalOnly={!project}
          capableIds={project ? targets.computers.map(({ id }) => id) : undefined}
          onOpen={targets.refresh}
        />
      </div>
      {!mode.isLoading && mode.worktreeReason && (
        <div className="new-task-where-note">
          <span className="grow">{mode.worktreeReason}</span>
          {mode.canInitializeGit && (
            <Button size="xs" busy={mode.git.isBusy} disabled={busy} onClick={mode.initializeGit}>
              {t('workspaceMode.initializeGit')}
            </Button>
          )}
        </div>
      )}
      {mode.git.error && (
        <Callout variant="danger" className="new-task-where-error">
          {mode.git.error}
        </Callout>
      )}
    </>
  )
}

interface FolderButtonProps {
  readonly draft: NewTaskDraft
  readonly busy: boolean
  /**
   * Called once the promise of choose has been fulfilled, whether or not the path has changed.
   */
  readonly onAsked: () => void
}

function FolderButton({ draft, busy, onAsked }: FolderButtonProps) {
  // An empty path means that no folder is chosen yet. The button then carries the is-next class
  // and the invitation to choose, and has neither title nor a separate aria-label.
  const { path, choose } = draft.folder
  const t = useTexts('code')
  // The whole path steps in where lastPart yields nothing, so a chosen folder is not shown as if
  // none were chosen.
  const name = lastPart(path) || path
  return (
    <Button
      variant="subtle"
      size="sm"
      className={cx('new-task-folder', path === '' && 'is-next')}
      title={path || undefined}
      aria-label={name ? t('newTask.changeFolder', { name }) : undefined}
      disabled={busy}
      onClick={() => void choose().then(onAsked)}
    >
      <span className="cut">{name || t('newTask.chooseFolder')}</span>
    </Button>
  )
}

interface WorkPlaceProps {
  readonly draft: NewTaskDraft
  /** How many folders the task takes. */
  readonly count: number
  /**
   * Reaches only the picker; the plain text has nothing to disable.
   */
  readonly disabled: boolean
}

/** The person's own folder, or a copy. Where there is no choice, only the first is worth a word. */
function WorkPlace({ draft, count, disabled }: WorkPlaceProps) {
  // The mode comes from the draft, whereas count comes from the bar: a project with two selected
  // resources gives 2, a lone folder gives 1.
  const { mode, hasChoice, isLoading, choose } = draft.mode
  const t = useTexts('code')
  // Tested before isLoading, so a picker that has a choice stays in place while loading, and does
  // not vanish and come back.
  if (hasChoice)
    return <WorkspaceModePicker value={mode} onValueChange={choose} disabled={disabled} />
  // Without a choice, only a settled in_place mode is put into words. Any other mode, or one still
  // loading, renders nothing.
  if (isLoading || mode !== 'in_place') return null
  return (
    <span className="new-task-where-fact" title={t('workspaceMode.local.title')}>
      {t('taskBar.localFolder', { count })}
    </span>
  )
}
