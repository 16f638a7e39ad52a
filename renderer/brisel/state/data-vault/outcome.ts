/** How a form ends, whichever way it went. */
import { sharedTranslator } from '../../../lib/i18n'
import { brandProductName } from '../../../lib/product-name'
import { isTemporaryId } from '../../../lib/temporary-id'
import { trackDataSourceConnected } from '../../lib/analytics'
import { connectorOf, type DataVaultForm } from '../../lib/data-vault/form'
import { connectionsChanged } from '../data/connections'
import { sendInTask } from '../send/follow-up'
import { tellUnsent } from '../send/tell-unsent'
import { findTask } from '../store/tasks'
import type { TaskWork } from '../store/work'
import { changeForm, updateForm } from '../store/data-vault-forms'

/** The task that a form belongs to: its id changes when the server names it. */
export interface FormPlace {
  /**
   * Kept as the work itself and read through work.id at each use: a copied id would go stale once
   * the server names the task.
   */
  readonly work: TaskWork
  readonly form: DataVaultForm
}

export const patch = ({ work, form }: FormPlace, changes: object): void =>
  updateForm(work.id, form.form_id, { ...changes })

/**
 * Busy is changed by task alone, without the form_id that patch needs for the form's own fields.
 */
export const setBusy = ({ work }: FormPlace, busy: boolean): void => changeForm(work.id, { busy })

/**
 * For roads that have not called showProgress: it leaves _is_probing as it is. After showProgress,
 * endProgress has to be used, or the form goes on probing.
 */
export const showError = ({ work }: FormPlace, error: string): void =>
  changeForm(work.id, { error, busy: false })

/**
 * Clears the error of the try before, but does not set busy, which callers do first.
 */
export const showProgress = (place: FormPlace, statusText: string): void =>
  patch(place, { _is_probing: true, status_text: statusText, form_error: null })

/**
 * Null ends the wait without a message, as for a cancelled sign-in or a database that is still
 * pending.
 */
export const endProgress = (place: FormPlace, formError: string | null): void => {
  patch(place, { _is_probing: false, status_text: null, form_error: formError })
  setBusy(place, false)
}

export function showSuccess(
  place: FormPlace,
  words: { readonly title: string; readonly subtitle: string },
): void {
  patch(place, { ...words, _is_probing: false, _is_success: true, form_error: null, actions: null })
  setBusy(place, false)
  trackDataSourceConnected(connectorOf(place.form))
  connectionsChanged()
}

export function showConnected(
  place: FormPlace,
  provider: string,
  saved: 'now' | 'can' | 'agent' = 'now',
): void {
  // A saved_text of the form's own wins over the standard sentence; otherwise "can" picks
  // dataVault.saved.can, for instance.
  const t = sharedTranslator('library')
  showSuccess(place, {
    title: t('dataVault.providerConnected', { provider }),
    subtitle:
      place.form.saved_text || t(`dataVault.saved.${saved}`, { product: brandProductName() }),
  })
}

/** Says something for the person. Nobody waits for it where the app itself opened the form. */
export function tellAgent({ work }: FormPlace, text: string): void {
  // Callers do not wait for the message, so a failed send ends in tellUnsent and not in their own
  // catch.
  const targetTask = findTask(work.id)
  if (!targetTask || isTemporaryId(work.id)) return
  sendInTask(text, [], { targetTask, skipPendingAnswer: true }).catch(tellUnsent)
}
