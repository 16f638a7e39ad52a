/** An ordinary form: the server tries what was filled in, and the agent goes on with it. */
import { isRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { isTemporaryId } from '../../../lib/temporary-id'
import {
  fetchSubmissionReplaces,
  streamDataVaultSubmission,
  type VaultSubmission,
} from '../../api/connections/vault'
import type { TurnCallbacks } from '../../api/turns'
import { trackDataSourceConnected } from '../../lib/analytics'
import { connectorOf } from '../../lib/data-vault/form'
import { patchesIn, withoutPatches } from '../../lib/data-vault/parse-form'
import { connectionsChanged } from '../data/connections'
import { runTurn } from '../settle/turn-ends'
import {
  changeForm,
  getDataVaultFormSpec,
  pendingTestIn,
  type ReplacedConnection,
  setPendingConfirmation,
} from '../store/data-vault-forms'
import { isBusy } from '../store/work'
import { endProgress, type FormPlace, patch, setBusy, showProgress } from './outcome'
import { withPostHogProject } from './posthog-project'
import { type FormSubmission, methodIdOf, nameFor } from './submission'

export async function submitToServer(place: FormPlace, given: FormSubmission): Promise<void> {
  const { form, work } = place
  // The stored spec, not the form read from it, is what goes back to the server.
  const spec = getDataVaultFormSpec(work.id) ?? {}
  const method = methodIdOf(given)
  // Shared by the check for a replaced connection and the submission itself, so both judge the
  // same values. The spec carries two ids: auth_method may be an underlying method,
  // selected_method is the one on the form.
  const submission = {
    formId: form.form_id ?? '',
    formSpec: { ...spec, auth_method: method, selected_method: given.method?.id ?? null },
    values: { ...withPostHogProject(form, given.values), user_label: given.label },
    skipped: given.skipped,
    method,
  }
  const name = nameFor(place, given)
  setBusy(place, true)
  // Asked only while there is no name. Once the person agrees, the form comes back with
  // replaceName, nameFor returns it, and the question is not put again.
  const replaces = name ? null : await findReplaced(submission)
  // Nothing is submitted yet; busy ends so that the person can answer.
  if (replaces) return changeForm(work.id, { replaces, busy: false })
  showProgress(place, sharedTranslator('library')('dataVault.testing'))
  // Kept as a function because runTurn supplies the callbacks of a turn. A task that is busy
  // already gets none, so the answer then reaches the form alone.
  const open = (callbacks: TurnCallbacks) =>
    streamDataVaultSubmission({
      ...submission,
      name,
      conversationId: isTemporaryId(work.id) ? null : work.id,
      ...formCallbacks(place, callbacks),
    })
  // The agent goes on with the connection, in the task that asked for it.
  if (isBusy(work)) open({})
  else runTurn(work, open)
}

async function findReplaced(
  submission: Omit<VaultSubmission, 'conversationId' | 'name'>,
): Promise<ReplacedConnection | null> {
  // A check that fails counts as nothing replaced: it must not keep the person from submitting.
  const found = await fetchSubmissionReplaces(submission).catch((error: unknown) => {
    console.warn('Could not check whether this connection replaces a saved one', error)
    return null
  })
  return isRecord(found) ? { name: textOf(found['name']), label: textOf(found['label']) } : null
}

/** The form learns from the turn's words and events how it fares. */
function formCallbacks(place: FormPlace, callbacks: TurnCallbacks): TurnCallbacks {
  const { work, form } = place
  // The whole answer so far, because a patch may be split over several deltas and can only be
  // found in the joined text.
  let text = ''
  let shown = 0
  let applied = 0
  return {
    ...callbacks,
    onEvent(event) {
      // Kept for the form as a pending confirmation and not passed on to the turn.
      if (event.type === 'connector_test') {
        setPendingConfirmation(work.id, pendingTestIn(form.form_id ?? '', event))
        return
      }
      if (event.type !== 'response.output_text.delta') {
        callbacks.onEvent?.(event)
        return
      }
      text += textOf(event['delta'])
      const patches = patchesIn(text)
      // The full text is searched each time, so patches already applied are skipped: with 2
      // applied and 3 found, only the third is new.
      for (const changes of patches.slice(applied)) patch(place, changes)
      applied = patches.length
      const words = withoutPatches(text)
      // Passes on only words that were not shown: with 10 characters shown and 14 there now, the
      // last 4. The text can shrink when a patch is recognised in it, hence the maximum below.
      if (words.length > shown) callbacks.onEvent?.({ ...event, delta: words.slice(shown) })
      shown = Math.max(shown, words.length)
    },
    onDone(id, event) {
      const response = isRecord(event?.['response']) ? event['response'] : {}
      // A turn may end well without the connection having worked. Then only the probing stops, and
      // a form_error that a patch brought stays.
      if (response['status'] === 'success') {
        patch(place, { _is_success: true, _is_probing: false, form_error: null })
        trackDataSourceConnected(connectorOf(form))
      } else patch(place, { _is_probing: false })
      setBusy(place, false)
      connectionsChanged()
      callbacks.onDone?.(id, event)
    },
    onError(message, details) {
      // The form is released first, then the turn's own handler hears of the failure.
      endProgress(place, message || sharedTranslator('app')('tasks.formSubmitFailed'))
      callbacks.onError?.(message, details)
    },
  }
}
