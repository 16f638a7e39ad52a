/** A database that an organisation's server connects to. */
import { asRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import {
  createDatasourceConnection,
  editDatasourceConnection,
} from '../../api/connections/connectors'
import { ApiError } from '../../api/core'
import { buildDatavaultSaveBody, datasourceState } from '../../lib/data-vault/datasource'
import { connectionsChanged } from '../data/connections'
import { endProgress, type FormPlace, patch, setBusy, showError, showSuccess } from './outcome'
import { type FormSubmission, methodIdOf, nameFor } from './submission'

const t = sharedTranslator('library')

export async function saveDatabase(place: FormPlace, given: FormSubmission): Promise<void> {
  const { form } = place
  setBusy(place, true)
  try {
    // Without a method in the submission the one that the form has selected counts.
    const method = methodIdOf(given) ?? form.selected_method ?? null
    const name = given.label || nameFor(place, given)
    const body = buildDatavaultSaveBody(form, method, given.values, name)
    // Set when there is something to change already, also by a failed try in showDatabaseState. It
    // decides between editing and creating, so a retry does not make a second connection.
    const edited = form._datasource_edit
    const saved = edited
      ? await editDatasourceConnection(textOf(edited['id']), body, edited['expectedRevision'])
      : await createDatasourceConnection(body)
    const answer = asRecord(saved)
    showDatabaseState(place, answer, name)
    // Runs for pending and failed answers as well, which showSuccess does not cover.
    connectionsChanged()
  } catch (error) {
    // The edit carried the revision that this form knew. If the server finds it outdated, the
    // person gets a message of its own for that.
    const isStale = error instanceof ApiError && error.code === 'stale_version'
    showError(
      place,
      isStale ? t('dataVault.staleVersion') : messageOf(error, t('dataVault.submitFailed')),
    )
  }
}

function showDatabaseState(place: FormPlace, answer: JsonRecord, name: string): void {
  const { kind, title, detail, hint } = datasourceState(answer)
  const id = textOf(answer['id']) || null
  patch(place, { _datasource_connection_id: id })
  switch (kind) {
    case 'verified':
      return showSuccess(place, { title, subtitle: t('dataVault.datasource.ready', { name }) })
    // Neither success nor error: busy and probing end, while the title and detail stay to tell how
    // things stand.
    case 'pending':
      patch(place, { _datasource_pending: true, title, subtitle: detail })
      return endProgress(place, null)
    case 'failed':
      // The next try changes what is there already.
      if (id) patch(place, { _datasource_edit: { id, expectedRevision: answer['revision'] } })
      patch(place, { subtitle: t('dataVault.datasource.retryNote') })
      // The most helpful text that is there wins: with no hint, a detail of "Port closed" is shown
      // before the title.
      return endProgress(place, hint || detail || title)
  }
}
