/*
 * Lets the user turn one side of a comparison into a task in a project of their choosing.
 * Confirming runs the caller's onContinue through useAct, which supplies the busy state and the
 * error shown. A full carry closes the dialog with the new conversation's id. A partial one keeps
 * it open with a warning, where confirming tries again and cancelling opens what was made.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { useAct } from '../../../lib/use-act'
import { Callout, Select } from '../../../ui'
import { ConfirmModal } from '../../components/shell/ConfirmModal'
import { projectDisplayName } from '../../lib/project-names'
import { isRunnableProject } from '../../lib/projects'
import type { DialogProps } from '../../state/dialogs'
import { projects } from '../../state/store/projects'

/** What came of making a side a task. */
export interface ContinuedSide {
  readonly conversationId: string
  readonly carriedAll: boolean
}

interface ContinueSideDialogProps extends DialogProps<string> {
  readonly name: string
  readonly onContinue: (projectId: string) => Promise<ContinuedSide>
}

/** Makes a task of one side. Closes with the task, once there is one. */
export function ContinueSideDialog(props: ContinueSideDialogProps) {
  const { open, onClose, name, onContinue } = props
  const t = useTexts('artifacts')
  const all = useStore(projects).filter(isRunnableProject)
  const [picked, setPicked] = useState<string | null>(null)
  const { isBusy, error, run } = useAct()
  // Id of a conversation that was made without everything being carried over. While set, it swaps
  // the texts, hides the project picker and becomes the result of closing.
  const [partial, setPartial] = useState<string | null>(null)
  // Until something is picked, the first runnable project counts as chosen. With none at all this
  // is '', which disables the confirm button.
  const projectId = picked ?? all[0]?.id ?? ''
  const carryOn = () =>
    run(async () => {
      // A retry after a partial carry comes through here again with the same projectId, since the
      // picker is hidden by then.
      const { conversationId, carriedAll } = await onContinue(projectId)
      if (carriedAll) onClose(conversationId)
      else setPartial(conversationId)
    }, t('compare.continueFailed'))
  return (
    <ConfirmModal
      open={open}
      title={t('compare.continueWith', { name })}
      message={
        partial === null ? (
          t('compare.continueBody', { name })
        ) : (
          <Callout variant="warning">{t('compare.partialCarry', { name })}</Callout>
        )
      }
      note={
        partial === null && (
          <Select
            ariaLabel={t('compare.projectToContinue')}
            value={projectId}
            onValueChange={setPicked}
            options={all.map((project) => ({
              value: project.id ?? '',
              label: projectDisplayName(project),
            }))}
          />
        )
      }
      error={error}
      confirmLabel={partial === null ? t('compare.continue') : t('status.tryAgain')}
      cancelLabel={partial === null ? undefined : t('compare.openTask')}
      confirmDisabled={projectId === ''}
      busy={isBusy}
      onConfirm={() => void carryOn()}
      onClose={() => onClose(partial ?? undefined)}
    />
  )
}
