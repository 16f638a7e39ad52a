/*
 * Draws one resource of a project as a row with a checkbox, a line of text and, for a repository
 * when the task runs on this computer, a choice of base branch. The row holds no state of its own:
 * the ticks, branches and bases are read from choices, and changes go back there. The line of text
 * comes from noteOf, which weighs the availability of the resource against the status of its
 * repository.
 */
import { useTexts, type Translate } from '../../../../lib/i18n'
import { Checkbox, cx, Icon } from '../../../../ui'
import type { CodeProjectResource, RepositoryStatus } from '../../../api/coding/records/projects'
import { type ExecutionTargets, isThisComputer } from '../pickers/use-execution-targets'
import { BranchSelect } from './BranchSelect'
import type { DrawerChoices } from './use-drawer-choices'
import './drawer.css'

interface ResourceRowProps {
  readonly projectId: string
  readonly resource: CodeProjectResource
  readonly choices: DrawerChoices
  readonly targets: ExecutionTargets
  readonly isLocal: boolean
  readonly isLoading: boolean
  readonly hasError: boolean
}

/** A repository or folder of the project, and whether the task takes it. */
export function ResourceRow(props: ResourceRowProps) {
  const { projectId, resource, choices, isLocal, isLoading, hasError } = props
  const { id, name, kind } = resource
  const { selected, isChecking } = choices
  const t = useTexts('code')
  const isIncluded = selected.includes(id)
  // Empty when there is no pick, no default branch and no known current branch.
  const base = choices.baseOf(resource)
  return (
    <li className={cx('task-resource', !isIncluded && 'is-left-out')}>
      <Checkbox
        aria-label={t('repositoryDrawer.include', { name })}
        checked={isIncluded}
        // A task needs at least one place to work in.
        disabled={isChecking || (isIncluded && selected.length === 1)}
        onCheckedChange={(next) => choices.include(id, next)}
      />
      <div className="task-resource-text">
        <b title={name}>
          <span className="cut">{name}</span>
          {kind === 'local_folder' && <Icon of="folder" size={12} />}
        </b>
        <p>{noteOf(t, props, choices.statusOf(id))}</p>
      </div>
      {isLocal && kind === 'repository' && (
        <BranchSelect
          projectId={projectId}
          resourceId={id}
          name={name}
          value={base}
          branches={choices.branchesOf(id)}
          hasCheckout={choices.statusOf(id)?.local === true}
          disabled={!isIncluded || isLoading || hasError || isChecking}
          onChange={(branch) =>
            choices.change({ base_branches: { ...choices.setup.base_branches, [id]: branch } })
          }
          onBranchesLoaded={(names) => choices.noteBranches(id, names)}
        />
      )}
    </li>
  )
}

/**
 * The first match returns, and what keeps the resource from being used comes before what merely
 * describes it. A folder on an offline computer therefore reads as offline, not as a local folder.
 */
function noteOf(
  t: Translate<'code'>,
  { resource, targets, isLocal, isLoading }: ResourceRowProps,
  status: RepositoryStatus | undefined,
): string {
  // Without an entry the tests on known fail, and the text is chosen from the kind and the status
  // alone.
  const known = targets.availabilities.find((one) => one.resource_id === resource.id)
  const required = known?.required_computer_id
  const computer = targets.allComputers.find(({ id }) => id === required)
  // This computer may be named by 'local' or by an id that isThisComputer recognises. A required
  // id that is not among allComputers counts as elsewhere, and the text then uses a general name.
  const isElsewhere = required && required !== 'local' && !(computer && isThisComputer(computer))
  if (known?.status === 'offline') {
    const name = computer?.name ?? t('repositoryDrawer.requiredComputer')
    return t('repositoryDrawer.computerOffline', { name })
  }
  if (isElsewhere) {
    const name = computer?.name ?? t('repositoryDrawer.linkedComputer')
    return t('repositoryDrawer.onlyOn', { name })
  }
  // Without a detail there is nothing to show here, so the cases below decide.
  if (known?.status === 'unavailable' && known.detail) return known.detail
  if (resource.kind === 'local_folder') return t('repositoryDrawer.localFolder')
  if (!isLocal) return t('repositoryDrawer.onSelectedComputer')
  if (status?.detail) return status.detail
  if (status?.local) {
    // A checkout can be on a commit without being on a branch, and then there is no name to show.
    const branch = status.branch ?? 'detached HEAD'
    return status.change_count > 0
      ? t('repositoryDrawer.onThisComputer', { branch })
      : t('repositoryDrawer.onThisComputerClean', { branch })
  }
  // Reached without a status, or with one that is not local and has no detail.
  return t(isLoading ? 'repositoryDrawer.checkingRepository' : 'repositoryDrawer.statusUnavailable')
}
