import { useEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import {
  Button,
  Callout,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
  Spinner,
  Tooltip,
} from '../../../ui'
import { codingApi } from '../../api/coding/client'
import type { CodingSession } from '../../api/coding/records/session'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import { effortOptionsFor } from '../../lib/models/efforts'
import { settings } from '../../state/data/settings'
import { runTaskAction, taskActionError } from '../data/task-actions'
import { useEngineModels } from '../new-task/catalog/agent-catalog'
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
  const [draft, setDraft] = useState(() => controlsOf(session))
  const models = useEngineModels(session.engine_id)
  const { apply, isBusy, error } = useApply(session.id)
  const { modelEfforts } = useStore(settings)
  const hasNoEfforts =
    models.ids.includes(draft.model) && effortOptionsFor(draft.model, modelEfforts) === null
  const blocked = isCodeTaskActive(session.status) ? t('codeView.applyBlocked') : undefined
  const props = { draft, onChange: setDraft, disabled: isBusy }
  return (
    <Modal open onClose={close} size="sm" maxHeight="min(680px, 86vh)" dismissible={!isBusy}>
      <ModalHeader
        title={t('runtimeControls.title')}
        subtitle={t('runtimeControls.subtitle')}
        onClose={close}
      />
      <ModalBody>
        <AgentControls {...props} modelIds={models.ids} />
        <AccessControls {...props} />
        <FolderControls {...props} />
        {host.getPlatform() === 'win32' && (
          <SandboxControl sessionId={session.id} disabled={isBusy} />
        )}
        {error && <ApplyError reason={error} />}
      </ModalBody>
      <ModalFooter>
        <Button variant="subtle" disabled={isBusy} onClick={close}>
          {t('runtimeControls.cancel')}
        </Button>
        <Tooltip content={blocked}>
          <Button
            variant="primary"
            disabled={isBusy || draft.model === '' || blocked !== undefined}
            onClick={() => void apply(hasNoEfforts ? { ...draft, reasoning_effort: null } : draft)}
          >
            {isBusy && <Spinner />}
            {t('runtimeControls.apply')}
          </Button>
        </Tooltip>
      </ModalFooter>
    </Modal>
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
      await runTaskAction(() => codingApi.updateSession(sessionId, controls), { reloadsList: true })
      close()
    } catch (failure) {
      taskActionError.set('')
      setError(messageOf(failure, t('runtimeControls.tryAgain')))
    } finally {
      setIsBusy(false)
    }
  }
  return { apply, isBusy, error }
}

function ApplyError({ reason }: { readonly reason: string }) {
  const t = useTexts('code')
  const line = useRef<HTMLDivElement>(null)
  useEffect(() => line.current?.scrollIntoView({ block: 'nearest' }), [])
  return (
    <Callout ref={line} variant="danger" title={t('runtimeControls.applyFailed')}>
      {reason}
    </Callout>
  )
}
