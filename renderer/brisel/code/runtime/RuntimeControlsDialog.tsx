/*
 * Holds the draft of a task's settings while the dialog is open and sends it to the server on
 * submit. The draft is copied from the session once, edited by the groups of controls through the
 * shared props, and passed to apply as a whole. Success closes the panel; failure leaves it open
 * with the draft untouched. Submitting is barred while the task is active or no model is set.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { codingApi } from '../../api/coding/client'
import type { CodingSession } from '../../api/coding/records/session'
import { FormDialog } from '../../components/common/FormDialog'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { effortOptionsFor } from '../../lib/models/efforts'
import { settings } from '../../state/data/settings'
import { runTaskAction, taskActionError } from '../data/task-actions'
import { useEngineModels } from '../../state/data/agent-catalog'
import { closePanel } from '../places/open-panels'
import { AccessControls } from './AccessControls'
import { AgentControls } from './AgentControls'
import { FolderControls } from './FolderControls'
import { controlsOf, type RuntimeControls } from './runtime-controls'
import { SandboxControl } from './SandboxControl'

const close = (): void => closePanel('controls')

interface RuntimeControlsDialogProps {
  readonly session: CodingSession
}

/** How the agent of a task goes about its next turns. */
export function RuntimeControlsDialog({ session }: RuntimeControlsDialogProps) {
  const t = useTexts('code')
  // The initializer runs on the first render only, so later updates of the session do not
  // overwrite what has been edited.
  const [draft, setDraft] = useState(() => controlsOf(session))
  const models = useEngineModels(session.engine_id)
  const { apply, isBusy, error } = useApply(session.id)
  const { modelEfforts } = useStore(settings)
  // Asks for the model to be in the loaded list too, so that a model the list does not hold keeps
  // its effort. When true, null is sent as the effort, but the draft keeps the old one: switching
  // back to a model that knows it brings it back.
  const hasNoEfforts =
    models.ids.includes(draft.model) && effortOptionsFor(draft.model, modelEfforts) === null
  // Serves as both the bar and its explanation: undefined allows submitting, a text forbids it and
  // shows as the hint.
  const blocked = isCodeTaskActive(session.status) ? t('codeView.applyBlocked') : undefined
  const props = { draft, onChange: setDraft }
  return (
    <FormDialog
      open
      size="sm"
      maxHeight="min(680px, 86vh)"
      title={t('runtimeControls.title')}
      subtitle={t('runtimeControls.subtitle')}
      isBusy={isBusy}
      error={error}
      errorTitle={t('runtimeControls.applyFailed')}
      cancelLabel={t('runtimeControls.cancel')}
      onClose={close}
      submitLabel={t('runtimeControls.apply')}
      canSubmit={draft.model !== '' && blocked === undefined}
      submitHint={blocked}
      onSubmit={() => apply(hasNoEfforts ? { ...draft, reasoning_effort: null } : draft)}
    >
      <div>
        <AgentControls {...props} modelIds={models.ids} />
        <AccessControls {...props} />
        <FolderControls {...props} />
        {host.getPlatform() === 'win32' && <SandboxControl sessionId={session.id} />}
      </div>
    </FormDialog>
  )
}

/** What goes wrong stands in the dialog alone, where the settings still are. */
function useApply(sessionId: string) {
  const t = useTexts('code')
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState('')
  const apply = async (controls: RuntimeControls) => {
    setError('')
    setIsBusy(true)
    try {
      // Closing waits for the update to succeed; a rejection skips it and goes to the catch below.
      await runTaskAction(() => codingApi.updateSession(sessionId, controls), { reloadsList: true })
      close()
    } catch (failure) {
      // This error is held outside the dialog, so it is emptied and the failure shows only here.
      taskActionError.set('')
      setError(messageOf(failure, t('runtimeControls.tryAgain')))
    } finally {
      // Runs after success and failure alike, so a failed attempt can be repeated.
      setIsBusy(false)
    }
  }
  return { apply, isBusy, error }
}
