/*
 * Shows a panel in which the person selects a task's repositories and folders and sets how it
 * starts in them. DrawerContent creates one set of choices and shares it with the rows, the branch
 * field and the part about local changes, so they all edit the same state. Apply first lets the
 * choices settle and then hands the selection and the resulting setup to the parent. Branch names,
 * start points and local changes appear only where isLocal is true; otherwise a notice takes the
 * place of the branch field.
 */
import { useTexts } from '../../../../lib/i18n'
import { useLast } from '../../../../lib/use-last'
import {
  Button,
  Callout,
  FormField,
  Icon,
  Input,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
  Radio,
  RadioGroup,
  Spinner,
} from '../../../../ui'
import type { CodeProject, RepositoryStatus } from '../../../api/coding/records/projects'
import type { ExecutionTargets } from '../pickers/use-execution-targets'
import { type AppliedSetup, EXAMPLE_BRANCH, type RepositorySetup } from './repository-setup'
import { RepositoryLocalChanges } from './RepositoryLocalChanges'
import { ResourceRow } from './ResourceRow'
import { type DrawerChoices, useDrawerChoices } from './use-drawer-choices'
import './drawer.css'

interface RepositoryDrawerProps extends DrawerContentProps {
  /** Where the main area begins. Null while the drawer is closed. */
  readonly left: number | null
}

/** Which repositories and folders a task takes, and from where it starts in them. */
export function RepositoryDrawer({ left, ...props }: RepositoryDrawerProps) {
  // The position becomes null at the moment of closing. The last one is kept so that the modal
  // need not fall back to 0 on its way out.
  const offset = useLast(left)
  return (
    <Modal
      open={left !== null}
      onClose={props.onClose}
      placement="left"
      leftOffset={offset ?? 0}
      width="min(468px, calc(100vw - 16px))"
      height="calc(100dvh - 16px)"
    >
      <DrawerContent {...props} />
    </Modal>
  )
}

interface DrawerContentProps {
  readonly project: CodeProject
  readonly targets: ExecutionTargets
  /**
   * What was applied before, and null where nothing was. The choices start from it; edits go to
   * choices.setup.
   */
  readonly setup: RepositorySetup | null
  readonly isLocal: boolean
  readonly statuses: readonly RepositoryStatus[]
  readonly isLoading: boolean
  /** Why the repositories could not be looked at. */
  readonly error: string
  readonly onRefresh: () => void
  /**
   * Called only with a setup that settle has returned, never with null.
   */
  readonly onApply: (resourceIds: readonly string[], setup: AppliedSetup) => void
  readonly onClose: () => void
}

function DrawerContent(props: DrawerContentProps) {
  const { project, targets, isLocal, statuses, isLoading, error } = props
  const { resources } = project
  const t = useTexts('code')
  const subject = { projectId: project.id, resources, statuses, isLocal }
  const choices = useDrawerChoices(subject, targets.resourceIds, props.setup)
  // The included repositories are counted as part of the selection: with 5 selected and 3
  // included, the footer says 3 repositories and 2 folders.
  const { selected, included, isChecking } = choices
  // Local work starts from the checkouts on this computer, so Apply waits until their state is
  // known and none is unavailable. For remote work the state of these checkouts does not hold it
  // back.
  const isUnsure = isLocal && (isLoading || error !== '' || choices.hasUnavailable)
  const apply = async () => {
    // Without a setup nothing is applied and the drawer stays as it is. After a success nothing
    // here closes it either; that is left to onApply.
    const setup = await choices.settle()
    // This is the selection of the render in which Apply was clicked, even though settling took
    // time. The branch field and the radios are locked while isChecking is set.
    if (setup) props.onApply(selected, setup)
  }
  // Apply needs at least one selected resource, a branch name without a problem and, for local
  // work, a known state. An error from settling does not disable it, so the person can try again.
  return (
    <>
      <ModalHeader
        title={t('repositoryDrawer.title')}
        subtitle={t('repositoryDrawer.newTask')}
        onClose={props.onClose}
      />
      <ModalBody>
        {isLocal ? (
          <TaskBranch choices={choices} />
        ) : (
          <Callout>{t('repositoryDrawer.remoteNotice')}</Callout>
        )}
        <div className="task-resources-head" aria-hidden="true">
          <span>{t('repositoryDrawer.includeInTask')}</span>
          {isLocal && <span>{t('repositoryDrawer.startFrom')}</span>}
        </div>
        <ul aria-label={t('repositoryDrawer.includeInTask')}>
          {resources.map((resource) => (
            <ResourceRow
              key={resource.id}
              projectId={project.id}
              resource={resource}
              choices={choices}
              targets={targets}
              isLocal={isLocal}
              isLoading={isLoading}
              hasError={error !== ''}
            />
          ))}
        </ul>
        {isLocal && <LocalState {...props} choices={choices} />}
      </ModalBody>
      <ModalFooter align="space-between">
        <span className="task-resources-count">
          {t('repositoryDrawer.count', {
            repositories: included.length,
            folders: selected.length - included.length,
          })}
        </span>
        <Button
          variant="primary"
          busy={isChecking}
          disabled={selected.length === 0 || choices.branchProblem !== '' || isUnsure}
          onClick={() => void apply()}
        >
          {isChecking && <Spinner />}
          {t(isChecking ? 'repositoryDrawer.checkingBranches' : 'repositoryDrawer.apply')}
        </Button>
      </ModalFooter>
    </>
  )
}

function TaskBranch({ choices }: { readonly choices: DrawerChoices }) {
  // Two kinds of trouble: branchProblem concerns the typed name, shows at the field and blocks
  // Apply, while error appears below in a callout of its own. The error about looking at the
  // repositories is a different one, shown by LocalState.
  const { setup, included, isChecking, branchProblem, error } = choices
  const t = useTexts('code')
  // The name is for repositories, so the field is locked while none is included. Emptying it
  // passes null instead of an empty text, which makes "no branch named" a single case.
  return (
    <>
      <FormField
        label={
          <>
            {t('repositoryDrawer.branchLabel')}{' '}
            <span className="field-optional">{t('repositoryDrawer.optional')}</span>
          </>
        }
        help={t('repositoryDrawer.branchHint')}
        error={branchProblem}
      >
        <Input
          variant="mono"
          leading={<Icon of="branch" size={14} />}
          placeholder={EXAMPLE_BRANCH}
          spellCheck={false}
          disabled={included.length === 0 || isChecking}
          value={setup.branch}
          onChange={(name) => choices.change({ branch: name || null })}
        />
      </FormField>
      {error && (
        <Callout variant="danger" className="task-branch-error">
          {error}
        </Callout>
      )}
    </>
  )
}

interface LocalStateProps extends DrawerContentProps {
  readonly choices: DrawerChoices
}

/** What lies in the person's own folders, and whether the task takes it along. */
function LocalState(props: LocalStateProps) {
  const { project, statuses, isLoading, error, onRefresh, choices } = props
  // This setup is the one being edited. The props carry a setup too, but that is the one applied
  // earlier, and the radios would not follow a click if they read it.
  const { selected, setup, included, isChecking } = choices
  const t = useTexts('code')
  // A status may name a resource that the project does not list; its name is then empty and the
  // entry still shows.
  const nameOf = (id: string) => project.resources.find((one) => one.id === id)?.name ?? ''
  // With 2 changes in a, none in b and 5 in c, and only a and b selected, just a is listed: b has
  // nothing to show and c is not part of the task.
  const changed = statuses.filter(
    ({ resource_id: id, change_count: count }) => count > 0 && selected.includes(id),
  )
  // Refresh is locked during a load or a branch check, so the statuses are not asked for twice at
  // once or changed under a running check. The choice about local changes is shown only with a
  // repository included, since plain folders have no commits to tell them from. The group knows
  // two texts, and only "include" becomes true.
  return (
    <>
      <div className="task-resources-state">
        <output>
          {isLoading && <Spinner />}
          {t(
            isLoading ? 'repositoryDrawer.checkingRepositories' : 'repositoryDrawer.checkoutStatus',
          )}
        </output>
        <Button
          variant="subtle"
          size="xs"
          disabled={isLoading || isChecking}
          focusableWhenDisabled
          onClick={onRefresh}
        >
          <Icon of="refresh" size={14} />
          {t('repositoryDrawer.refresh')}
        </Button>
      </div>
      {error && <Callout variant="danger">{error}</Callout>}
      {changed.map((status) => (
        <RepositoryLocalChanges
          key={status.resource_id}
          projectId={project.id}
          name={nameOf(status.resource_id)}
          status={status}
        />
      ))}
      {included.length > 0 && (
        <>
          <div className="field-label" id="take-local-changes">
            {t('repositoryDrawer.localChanges')}
          </div>
          <RadioGroup
            aria-labelledby="take-local-changes"
            disabled={isChecking}
            value={setup.include_local_changes ? 'include' : 'committed'}
            onValueChange={(value) =>
              choices.change({ include_local_changes: value === 'include' })
            }
          >
            <Radio value="committed" size="sm" variant="card">
              {t('repositoryDrawer.committedTitle')}
              <span className="radio-hint">{t('repositoryDrawer.committedHint')}</span>
            </Radio>
            <Radio value="include" size="sm" variant="card">
              {t('repositoryDrawer.includeTitle')}
              <span className="radio-hint">{t('repositoryDrawer.includeHint')}</span>
            </Radio>
          </RadioGroup>
        </>
      )}
    </>
  )
}
