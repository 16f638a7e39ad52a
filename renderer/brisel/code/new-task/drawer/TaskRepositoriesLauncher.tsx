/*
 * Draws the button that counts the chosen resources and warns of uncommitted changes, and keeps
 * the drawer that it opens. The repository statuses are loaded here, so the button can warn before
 * the drawer has ever been opened, and the drawer gets the same ones. Applying closes the drawer
 * and hands the choice to the parent, from which the targets and the setup come back as props.
 */
import { useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { Icon } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { CodeProject } from '../../../api/coding/records/projects'
import type { ExecutionTargets } from '../pickers/use-execution-targets'
import { useLoad } from '../../../components/common/use-load'
import { RepositoryDrawer } from './RepositoryDrawer'
import type { AppliedSetup, RepositorySetup } from './repository-setup'
import './drawer.css'

interface TaskRepositoriesLauncherProps {
  readonly project: CodeProject
  readonly targets: ExecutionTargets
  readonly setup: RepositorySetup | null
  /** The task runs on this computer, where its repositories can be looked at. */
  readonly isLocal: boolean
  readonly disabled: boolean
  readonly onApply: (resourceIds: readonly string[], setup: AppliedSetup | null) => void
  readonly onRefresh: () => unknown
}

/** Which of a project's repositories and folders a task takes. Draw it anew for each project and computer. */
export function TaskRepositoriesLauncher(props: TaskRepositoriesLauncherProps) {
  const { project, targets, isLocal, disabled, onApply, onRefresh } = props
  const t = useTexts('code')
  const button = useRef<HTMLButtonElement>(null)
  // The left edge of the drawer in pixels, and null while it is closed, so one value tells both
  // whether and where it is drawn.
  const [left, setLeft] = useState<number | null>(null)
  const statuses = useLoad(isLocal ? project.id : null, '', () =>
    codingApi.repositoryStatus(project.id),
  )
  // Only resources that the task takes count: 3 changed files in a repository that is left out
  // give no warning. Until the statuses are there this is undefined, which also gives none.
  const hasChanges = statuses.value?.some(
    ({ resource_id: id, change_count: count }) => count > 0 && targets.resourceIds.includes(id),
  )
  // Measures at each opening, as the screen may have moved since. An edge at 240 places the drawer
  // at 248; without a .code-new element around the button it is 8.
  const open = () => {
    const screen = button.current?.closest('.code-new')?.getBoundingClientRect()
    setLeft((screen?.left ?? 0) + 8)
    // Files may have changed since the last look, so opening asks again, unless a load is still
    // running.
    if (!statuses.isLoading) void statuses.reload()
  }
  return (
    <>
      <button
        ref={button}
        type="button"
        className="select quiet"
        aria-haspopup="dialog"
        aria-label={t('taskRepositories.ariaLabel')}
        title={hasChanges ? t('taskRepositories.localChanges') : undefined}
        disabled={disabled}
        onClick={open}
      >
        {t('taskRepositories.resources', { count: targets.resourceIds.length })}
        {hasChanges && (
          <span className="has-changes">
            <Icon of="warning" size={12} />
          </span>
        )}
        <Icon of="chevDown" size={12} />
      </button>
      <RepositoryDrawer
        left={left}
        project={project}
        targets={targets}
        setup={props.setup}
        isLocal={isLocal}
        statuses={statuses.value ?? []}
        isLoading={statuses.isLoading}
        error={
          statuses.error === undefined
            ? ''
            : messageOf(statuses.error, t('taskRepositories.checkFailed'))
        }
        onRefresh={() => {
          // Neither refresh waits for the other: the statuses are held here, the rest belongs to
          // the parent.
          void statuses.reload()
          void onRefresh()
        }}
        onApply={(resourceIds, setup) => {
          setLeft(null)
          // The setup only goes along for a task on this computer; otherwise the parent gets null,
          // whatever the drawer passed.
          onApply(resourceIds, isLocal ? setup : null)
        }}
        onClose={() => setLeft(null)}
      />
    </>
  )
}
