/*
 * Draws the confirmations for deleting a task, an exchange or a project. Each dialog is open while
 * its store holds something other than null, so other code opens one by setting that store.
 * Closing sets it back to null, and confirming starts the deletion without waiting for its end.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { ConfirmModal } from '../../components/shell/ConfirmModal'
import { projectDisplayName } from '../../lib/project-names'
import { performDeleteProject } from '../../state/actions/projects'
import { performDeleteTask } from '../../state/settle/delete-task'
import { confirmDeleteTurn } from '../../state/settle/delete-turn'
import { exchangeToDelete, projectToDelete, taskToDelete } from '../../state/store/confirmations'
import { agentLabel } from '../../state/store/server'

/** Questions before something is gone for good. */
export function Confirmations() {
  return (
    <>
      <DeleteTask />
      <DeleteExchange />
      <DeleteProject />
    </>
  )
}

function DeleteTask() {
  const t = useTexts('app')
  // The id doubles as the open flag. It is checked again on confirming, since the dialog stays
  // mounted while there is none.
  const id = useStore(taskToDelete)
  return (
    <ConfirmModal
      open={id !== null}
      title={t('deleteTask.title')}
      message={t('deleteTask.message')}
      confirmLabel={t('common.delete')}
      cancelLabel={t('common.keep')}
      destructive
      onConfirm={() => id && void performDeleteTask(id)}
      onClose={() => taskToDelete.set(null)}
    />
  )
}

/**
 * The exchange is not handed to confirmDeleteTurn here; the store is read only to open the dialog.
 */
function DeleteExchange() {
  const t = useTexts('app')
  const agent = useStore(agentLabel)
  return (
    <ConfirmModal
      open={useStore(exchangeToDelete) !== null}
      title={t('deleteTurn.title')}
      message={t('deleteTurn.message', { agent })}
      confirmLabel={t('common.delete')}
      cancelLabel={t('common.keep')}
      destructive
      onConfirm={() => void confirmDeleteTurn()}
      onClose={() => exchangeToDelete.set(null)}
    />
  )
}

function DeleteProject() {
  const t = useTexts('app')
  // This is null while the dialog is closed, yet the texts are still worked out, so the name and
  // the path have to cope with null.
  const project = useStore(projectToDelete)
  // Only a literal true counts. A missing project, missing capabilities or any other value selects
  // the ordinary message; true selects the one that names the project's path.
  const isOutside = project?.capabilities?.['directoryIsExternal'] === true
  return (
    <ConfirmModal
      open={project !== null}
      title={t('deleteProject.title', { name: projectDisplayName(project) })}
      message={
        isOutside
          ? t('deleteProject.messageExternal', { path: project?.path ?? '' })
          : t('deleteProject.message')
      }
      confirmLabel={t('deleteProject.confirm')}
      cancelLabel={t('common.keep')}
      destructive
      onConfirm={() => project && void performDeleteProject(project)}
      onClose={() => projectToDelete.set(null)}
    />
  )
}
