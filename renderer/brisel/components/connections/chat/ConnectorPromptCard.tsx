/*
 * Draws a card for a connection form whose state lives in a store under the task's id. The card
 * reads that state to tell whether the form is open and whether it has succeeded, and a click on
 * the name puts the prompt's own form back into the store. A prompt with `changes` also gets
 * buttons to cancel or to disconnect.
 */
import { textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { Button, Icon } from '../../../../ui'
import type { ConnectorPrompt } from '../../../lib/turn/types'
import { cancelModify, disconnectModify } from '../../../state/actions/connect'
import { setDataVaultFormSpec, useDataVaultForm } from '../../../state/store/data-vault-forms'
import { ConnectorLogo } from '../../datavault/ConnectorLogo'
import './connector-cards.css'

interface ConnectorPromptCardProps {
  readonly taskId: string
  readonly title?: string
  readonly prompt: ConnectorPrompt
}

/** Stands in the chat for the form that connects a service, and opens it again. */
export function ConnectorPromptCard({ taskId, title, prompt }: ConnectorPromptCardProps) {
  const t = useTexts('chat')
  const tLibrary = useTexts('library')
  // Looked up by task and not by prompt, so several cards of one task would all follow the same
  // form.
  const form = useDataVaultForm(taskId)
  const isOpen = form !== null
  // Success is read from the form in the store. Once that form is gone, the card again asks for a
  // click to reopen it.
  const isConnected = form?.spec._is_success === true
  // Without `changes` there is no row of buttons. With an empty `changes.name` the row has only
  // the cancel button.
  const { label, logo, logoUrl, color, changes } = prompt
  // An empty title gets the general text too, which `??` would not do.
  const name = title || t('chatView.transcript.connect')
  return (
    <div className="connector-card is-prompt">
      <ConnectorLogo
        size="sm"
        name={label}
        logo={logo ?? 'database'}
        connector={textOf(prompt.form['_connector_id'])}
        {...{ logoUrl, color }}
      />
      <div className="grow">
        {isOpen ? (
          <b className="cut">{name}</b>
        ) : (
          <button
            type="button"
            className="connector-card-open cut"
            onClick={() => setDataVaultFormSpec(taskId, prompt.form)}
          >
            {name}
          </button>
        )}
        <p className="cut">
          {isConnected
            ? tLibrary('connections.connected')
            : `${t(isOpen ? 'chatView.connectIntro.fillOutForm' : 'chatView.connectIntro.clickToReopen')} →`}
        </p>
      </div>
      {changes && (
        <div className="connector-card-actions">
          <Button size="sm" variant="subtle" onClick={() => cancelModify(taskId)}>
            <Icon of="arrowLeft" size={14} />
            {t('chatView.connectIntro.cancel')}
          </Button>
          {changes.name !== '' && (
            <Button
              size="sm"
              variant="danger"
              onClick={() => void disconnectModify(taskId, changes)}
            >
              <Icon of="trash" size={14} />
              {t('chatView.connectIntro.disconnect')}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
