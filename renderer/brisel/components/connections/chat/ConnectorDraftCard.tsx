/*
 * Shows a connector draft as a card whose button first saves it and, once that has worked,
 * connects it. `saving` follows the request from `not` through `running` to `saved` or `failed`,
 * and decides on the status text and the button. Whether a connector of this id was stored before
 * comes from a separate load, which only changes the wording. The label opens the details in a
 * dialog.
 */
import { useState } from 'react'
import { type JsonRecord, textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { Button, Icon } from '../../../../ui'
import { fetchConnectorDraftSaved, saveConnectorDraft } from '../../../api/connections/connectors'
import { openDialog } from '../../../state/dialogs'
import { useLoad } from '../../common/use-load'
import { connectService } from '../connect-service'
import './connector-cards.css'

interface ConnectorDraftCardProps {
  /** As the agent wrote it. */
  readonly connector: JsonRecord
}

/**
 * Only a failure has a reason, so `kind` must be checked before it can be read.
 */
type Saving =
  | { readonly kind: 'not' | 'running' | 'saved' }
  | { readonly kind: 'failed'; readonly reason: string }

/** A connector that the agent wrote: the person keeps it, and connects it. */
export function ConnectorDraftCard({ connector }: ConnectorDraftCardProps) {
  const t = useTexts('chat')
  // An empty id disables the save button, and it also stands in for a missing label.
  const id = textOf(connector['connector_id'])
  const label = textOf(connector['label']) || id
  // Only a loaded `true` counts as kept. Until then the card words it as a connector that isn't
  // saved yet.
  const isKept = useIsKept(id)
  const [saving, setSaving] = useState<Saving>({ kind: 'not' })
  const save = async () => {
    // Makes the button busy and also takes away the reason of an earlier failure.
    setSaving({ kind: 'running' })
    try {
      await saveConnectorDraft(connector)
      setSaving({ kind: 'saved' })
    } catch (error) {
      // After a failure the save button stays, so the person can try again with the reason in
      // view.
      const reason = messageOf(error, t('connectorDraft.saveFailed'))
      setSaving({ kind: 'failed', reason })
    }
  }
  const open = () => {
    // The dialog's code is imported through this loader, not along with the card.
    const load = async () => (await import('./ConnectorDraftModal')).ConnectorDraftModal
    void openDialog('connector-draft', load, { connector })
  }
  const isRunning = saving.kind === 'running'
  return (
    <div className="connector-card">
      <Icon of="link" size={16} />
      <div className="grow">
        <button type="button" className="connector-card-open cut" title={label} onClick={open}>
          {label}
        </button>
        <p className="cut" data-state={saving.kind} aria-live="polite">
          {saving.kind === 'failed'
            ? saving.reason
            : saving.kind === 'saved'
              ? t('connectorDraft.savedConnect')
              : t(isKept ? 'connectorDraft.kept' : 'connectorDraft.notSaved')}
        </p>
      </div>
      {saving.kind === 'saved' ? (
        <Button
          size="sm"
          variant="primary"
          onClick={() => void connectService({ id, label, custom: true })}
        >
          {t('connectorDraft.button.connect')}
        </Button>
      ) : (
        <Button
          size="sm"
          variant="primary"
          busy={isRunning}
          disabled={id === ''}
          onClick={() => void save()}
        >
          {isRunning
            ? t('connectorDraft.button.saving')
            : t(isKept ? 'connectorDraft.button.saveAgain' : 'connectorDraft.button.save')}
        </Button>
      )}
    </div>
  )
}

/** Whether the person has a connector of this id already, which saving would replace. */
const useIsKept = (id: string): boolean =>
  useLoad(id || null, '', () => fetchConnectorDraftSaved(id)).value === true
