/** PostHog wants to know the project, and tells which there are. */
import { recordsOf, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { discoverPostHogProjects } from '../../api/connections/vault'
import { connectorOf, type FieldValues, isBlank } from '../../lib/data-vault/form'
import { type FormPlace, patch, setBusy, showError } from './outcome'
import type { FormSubmission } from './submission'

const t = sharedTranslator('library')

/**
 * One of the two is enough to go on: project_id itself, or the select that choosePostHogProject
 * adds to the form.
 */
const PROJECT_FIELDS = ['project_id', 'posthog_project_choice'] as const

/**
 * A method of null passes both method checks, so such a form is still asked for its project.
 */
export const needsPostHogProject = (
  { form }: FormPlace,
  { method, values }: FormSubmission,
): boolean =>
  connectorOf(form) === 'posthog' &&
  method?.id !== 'browser_oauth_builtin' &&
  // Projects are looked up with a key, which a sign-in has none of.
  method?.submit_action !== 'oauth_launch' &&
  PROJECT_FIELDS.every((name) => isBlank(values[name]))

/**
 * Submits nothing. It adds a required select to the form and hands it back; on the next submit the
 * choice is filled in, needsPostHogProject is false, and the values go on to the server.
 */
export async function choosePostHogProject(place: FormPlace, given: FormSubmission): Promise<void> {
  const text = (name: string) => textOf(given.values[name])
  setBusy(place, true)
  try {
    const answer = await discoverPostHogProjects({
      personalApiKey: text('personal_api_key') || text('api_key'),
      host: text('host'),
      customHost: text('custom_host'),
    })
    const options = recordsOf(answer['projects']).map(({ id, name }) => ({
      value: textOf(id),
      label: textOf(name) || t('dataVault.posthog.project', { id: textOf(id) }),
    }))
    // An empty select that is required could never be submitted, so no projects means an error,
    // which also ends busy.
    if (options.length === 0) return showError(place, t('dataVault.posthog.none'))
    const choice = {
      label: t('dataVault.posthog.label'),
      type: 'select',
      required: true,
      options,
      help: t('dataVault.posthog.help'),
    }
    patch(place, {
      form_error: null,
      subtitle: t('dataVault.posthog.choose'),
      methods: {
        [given.method?.id ?? 'personal-api-key']: { fields: { posthog_project_choice: choice } },
      },
    })
    setBusy(place, false)
  } catch (error) {
    showError(place, messageOf(error, t('dataVault.posthog.findFailed')))
  }
}

/**
 * Moves the choice to the name that is submitted: { api_key: "k", posthog_project_choice: "42" }
 * becomes { api_key: "k", project_id: "42" }. A project_id that was filled in wins, and the choice
 * is dropped.
 */
export function withPostHogProject(form: FormPlace['form'], values: FieldValues): FieldValues {
  if (connectorOf(form) !== 'posthog') return values
  const { posthog_project_choice: choice = '', ...others } = values
  return isBlank(others['project_id']) ? { ...others, project_id: choice } : others
}
