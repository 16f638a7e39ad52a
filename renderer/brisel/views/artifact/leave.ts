/** The ways out of an open artifact. None of them costs a person what they have typed. */
import { sharedTranslator } from '../../../lib/i18n'
import { closeArtifact } from '../../state/artifacts/opened'
import { isDirty } from '../../state/artifacts/workspace'
import { confirm } from '../../state/dialogs'
import { selectTask } from '../../state/navigation'
import { useSession, type ViewerSession } from './session'

/** Asks before typed changes would be lost. Answers whether the artifact was closed. */
export async function leaveArtifact({ workspace }: ViewerSession): Promise<boolean> {
  const now = workspace.state.get()
  if (isDirty(now)) {
    const t = sharedTranslator('artifacts')
    const prompt = `viewer.closePrompt.${now.status === 'saving' ? 'saving' : 'unsaved'}` as const
    const goesOn = await confirm({
      title: t(`${prompt}.title`),
      message: t(`${prompt}.message`),
      confirmLabel: t(`${prompt}.confirmLabel`),
      cancelLabel: t('viewer.keepEditing'),
      destructive: true,
    })
    if (!goesOn) return false
    workspace.discard()
  }
  closeArtifact()
  return true
}

export function useCloseToTask(): (taskId: string | null) => void {
  const session = useSession()
  return (taskId) => {
    if (taskId === null) return
    void leaveArtifact(session).then((isClosed) => isClosed && selectTask(taskId))
  }
}
