/** What a test of a connection asks the person, and what comes of the answer. */
import { asRecord, isRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { allowConnectorTestHost, confirmConnectorTest } from '../../api/connections/vault'
import { ApiError } from '../../api/core'
import { trackDataSourceConnected } from '../../lib/analytics'
import { connectorOf } from '../../lib/data-vault/form'
import { connectionsChanged } from '../data/connections'
import {
  cancelConnectionTest,
  cancelPendingConfirmation,
  changeForm,
  getPendingConfirmation,
  pendingTestIn,
  setPendingConfirmation,
} from '../store/data-vault-forms'
import { type FormPlace, patch, setBusy } from './outcome'

/** Lets the test go on, or keeps what it tested. */
export async function goOnWithTest(place: FormPlace): Promise<void> {
  // Answers the waiting question and puts the next one, if there is one, in its place. The form is
  // busy meanwhile.
  const { work, form } = place
  const pending = getPendingConfirmation(work.id)
  if (!pending) return
  changeForm(work.id, { busy: true, error: '' })
  // Compares the object itself, so a question that was replaced or withdrawn during the request
  // counts as left.
  const isStillAsked = () => getPendingConfirmation(work.id) === pending
  const ask = pending.kind === 'approval' ? allowConnectorTestHost : confirmConnectorTest
  try {
    const answer = await ask(pending.id)
    // One answer can lead to another question: empty here means that the test asks nothing more.
    const next = pendingTestIn(pending.formId, answer)
    const { saved_slug: saved, patch: changes } = asRecord(answer)
    // Stands before the check below because the connection is saved by now, whether or not the
    // person is still there.
    if (textOf(saved)) {
      trackDataSourceConnected(connectorOf(form) || 'custom')
      connectionsChanged()
    }
    if (!isStillAsked()) {
      // The person has left it meanwhile. Nobody would answer the next question.
      if (next) void cancelConnectionTest(next, 'superseded')
      return
    }
    // The old question goes first; the form takes the changes when no other question follows.
    setPendingConfirmation(work.id, next)
    if (!next && isRecord(changes)) patch(place, changes)
  } catch (error) {
    if (!isStillAsked()) return
    const t = sharedTranslator('library')
    if (error instanceof ApiError && error.status === 404) {
      // The server no longer knows this test, so the question is dropped. After other errors it
      // stays and can be answered again.
      setPendingConfirmation(work.id, null)
      patch(place, { form_error: t('dataVault.connectionTest.notWaiting') })
    } else {
      changeForm(work.id, { error: messageOf(error, t('dataVault.connectionTest.failed')) })
    }
  } finally {
    setBusy(place, false)
  }
}

export function refuseTest(place: FormPlace): void {
  // Withdraws the question, then clears the marks in the form that show it as waiting.
  cancelPendingConfirmation(place.work.id, 'user_refused')
  patch(place, {
    _awaiting_confirmation: false,
    _awaiting_private_approval: false,
    status_text: null,
  })
}
