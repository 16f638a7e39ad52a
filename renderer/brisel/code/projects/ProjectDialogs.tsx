/*
 * Draws the dialog that `projectDialog` asks for, either the settings or the question before
 * deleting. `useLast` keeps the latest entry of each kind after the store has moved on, so a
 * dialog can close with its content still in place; it counts as open only while the store holds
 * that same entry. The number of the opening is the key, so each opening starts with fresh state,
 * while a look at connectors or skills suspends the settings and keeps what was typed.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { useAct } from '../../../lib/use-act'
import { useLast } from '../../../lib/use-last'
import { host } from '../../../platform/host'
import { ConfirmModal } from '../../components/shell/ConfirmModal'
import { codeNavigation } from '../data/navigation'
import { removeCodeProject, useKnownProjects } from '../data/use-code-projects'
import { connectorsReturn, visitConnectors, visitSkills } from '../places/connectors-return'
import { projectDialog } from '../places/project-dialog'
import { showCodeRoute } from '../places/steps'
import { ProjectSettingsDialog } from './settings/ProjectSettingsDialog'

const close = () => projectDialog.set(null)

/** What is done with a project, whichever screen shows. */
export function ProjectDialogs() {
  const dialog = useStore(projectDialog)
  const settings = useLast(dialog?.kind === 'settings' ? dialog : null)
  const asked = useLast(dialog?.kind === 'delete' ? dialog : null)
  const isLookingUp = useStore(connectorsReturn) !== null
  const { projects } = useKnownProjects()
  const project = projects.find(({ id }) => id === settings?.projectId) ?? null
  // A new project has a null id and needs no lookup. For any other id the project must be in the
  // known list; without this test an id that isn't loaded yet would pass `project` as null and
  // look like a new project.
  const isThere = settings?.projectId === null || project !== null
  return (
    <>
      {settings && isThere && (
        <ProjectSettingsDialog
          key={settings.opened}
          open={dialog === settings}
          isSuspended={isLookingUp}
          project={project}
          onClose={close}
          onOpenConnectors={
            host.offers.connectors ? () => visitConnectors(settings.projectId) : undefined
          }
          onOpenSkills={() => visitSkills(settings.projectId)}
        />
      )}
      {asked && (
        <DeleteCodeProjectDialog
          key={asked.opened}
          projectId={dialog === asked ? asked.projectId : null}
        />
      )}
    </>
  )
}

interface DeleteCodeProjectDialogProps {
  /** The dialog is open as long as there is one. */
  readonly projectId: string | null
}

/** The server keeps projects that still have tasks, and says so. */
function DeleteCodeProjectDialog({ projectId }: DeleteCodeProjectDialogProps) {
  const t = useTexts('code')
  const { isBusy, error, run } = useAct()
  const remove = async (id: string) => {
    // After a failure the dialog stays open and shows the error. Only a removal that worked closes
    // it.
    if (!(await run(() => removeCodeProject(id), t('deleteProject.failed')))) return
    close()
    // The list of tasks may be narrowed to the project that has just gone. Only then does the
    // person have to be led away from it.
    if (codeNavigation.get().tasksProjectId === id) showCodeRoute('projects')
  }
  return (
    <ConfirmModal
      open={projectId !== null}
      title={t('deleteProject.title')}
      message={t('deleteProject.message')}
      confirmLabel={t('deleteProject.confirm')}
      busyLabel={t('deleteProject.deleting')}
      destructive
      busy={isBusy}
      error={error}
      onConfirm={() => projectId !== null && void remove(projectId)}
      onClose={close}
    />
  )
}
