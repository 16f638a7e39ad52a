/** Carries out what a person does with a form: each way to connect has its own road. */
import { isOneClick, readForm } from '../../lib/data-vault/form'
import { buildFormReply } from '../../lib/data-vault/reply'
import { closeForm } from '../actions/connect'
import { changeForm, getDataVaultFormSpec } from '../store/data-vault-forms'
import { workOf } from '../store/work'
import { type FormPlace, tellAgent } from './outcome'
import { choosePostHogProject, needsPostHogProject } from './posthog-project'
import { signInToProvider, signInWithOwnClient } from './sign-in'
import { type FormSubmission, methodIdOf, nameFor } from './submission'
import { saveDatabase } from './to-database'
import { connectCustom } from './to-own-connector'
import { submitToServer } from './to-server'

/**
 * Reads the stored form afresh for each submit, so fields that an earlier step patched in, such as
 * a project choice, are there. Null when the task has no form.
 */
export const placeOf = (conversationId: string): FormPlace | null => {
  const spec = getDataVaultFormSpec(conversationId)
  return spec && { work: workOf(conversationId), form: readForm(spec) }
}

export async function submitForm(conversationId: string, given: FormSubmission): Promise<void> {
  const place = placeOf(conversationId)
  if (!place) return
  // Takes back the last error and the question about replacing before any road starts; the
  // person's yes arrives as replaceName in what was given.
  changeForm(conversationId, { error: '', replaces: null })
  const { form, work } = place
  const { action, method } = given
  const isPrimary = action.kind === 'primary'
  // Comes before the general cancel: cancelling here closes the form without a word to the agent,
  // while an ordinary form tells it.
  if (form._custom_connect) {
    return action.kind === 'cancel' ? closeForm(work.id) : connectCustom(place, given)
  }
  if (form._is_error) return isPrimary ? askAgain(place) : closeForm(work.id)
  if (action.kind === 'cancel') {
    return tellAgent(place, buildFormReply(form, action, { skipped: given.skipped }).text)
  }
  // Has to come before the submit at the end, which would send the form without a project.
  if (isPrimary && needsPostHogProject(place, given)) return choosePostHogProject(place, given)
  // Asked before oauth_launch, so a method that is both uses the app's own client.
  if (isPrimary && method && isOneClick(method.id)) {
    return signInToProvider(place, method, given.values)
  }
  if (isPrimary && method?.submit_action === 'oauth_launch') {
    const name = nameFor(place, given)
    const methodId = methodIdOf(given) ?? method.id
    return signInWithOwnClient(place, { ...given, method, methodId, name })
  }
  // Secondary actions other than cancel arrive here too, as do primary ones without a sign-in of
  // their own.
  return form._cloud_datasource ? saveDatabase(place, given) : submitToServer(place, given)
}

/** The agent wrote a form that nobody can read. */
function askAgain(place: FormPlace): void {
  const why = place.form.form_error ? ` (${place.form.form_error})` : ''
  tellAgent(
    place,
    `The data-vault-form spec you just emitted did not parse as valid JSON${why}. Please call \`request_credentials\` again — the tool returns the block already formatted, so you only need to provide the spec object and include the returned markdown verbatim.`,
  )
}
