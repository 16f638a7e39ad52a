/*
 * Offers a button that hands the connection over to the agent's browser. It renders nothing
 * without a website for the provider, without a browser on offer, or while the conversation still
 * has a temporary id. A press drops the form, switches the browser on for the task and then sends
 * a chat message with the service's name and address.
 */
import { useTexts } from '../../../lib/i18n'
import { isTemporaryId } from '../../../lib/temporary-id'
import { useStore } from '../../../lib/store'
import type { DataVaultForm } from '../../lib/data-vault/form'
import {
  browserInsteadMessage,
  providerLabel,
  providerWebsite,
} from '../../lib/data-vault/provider'
import { sendHere } from '../../state/actions/chat'
import { pickForTask } from '../../state/actions/tasks'
import { browserOffered } from '../../state/browser/offer'
import { clearDataVaultForm } from '../../state/store/data-vault-forms'
import './datavault.css'

export interface BrowserInsteadProps {
  readonly conversationId: string
  readonly form: DataVaultForm
  readonly busy: boolean
}

/** The agent can use a service's website, where the person signs in, and no connection is made. */
export function BrowserInstead({ conversationId, form, busy }: BrowserInsteadProps) {
  const t = useTexts('library')
  const address = providerWebsite(form)
  const canBrowse = useStore(browserOffered)
  if (!address || !canBrowse || isTemporaryId(conversationId)) return null
  const name = providerLabel(form)
  return (
    <button
      type="button"
      className="vault-instead"
      disabled={busy}
      onClick={() => {
        // The form goes first, and the browser setting is changed before the message is sent, so
        // that the message finds the browser on.
        clearDataVaultForm(conversationId)
        // It may have been switched off in this task before.
        pickForTask(conversationId, { browserOff: false })
        void sendHere(browserInsteadMessage(name, address), [])
      }}
    >
      <b>{t('dataVault.browserInstead.title')}</b>
      <span>{t('dataVault.browserInstead.help', { name })}</span>
    </button>
  )
}
