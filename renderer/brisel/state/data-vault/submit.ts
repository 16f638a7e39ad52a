/** Carries out what a person does with a form: each way to connect has its own road. */
import { isRecord, type JsonRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { isTemporaryId } from '../../../lib/temporary-id'
import {
  connectCustomConnector,
  createDatasourceConnection,
  editDatasourceConnection,
} from '../../api/connections/connectors'
import {
  discoverPostHogProjects,
  fetchSubmissionReplaces,
  streamDataVaultSubmission,
  type VaultSubmission,
} from '../../api/connections/vault'
import { ApiError } from '../../api/core'
import type { TurnCallbacks } from '../../api/turns'
import { trackDataSourceConnected } from '../../lib/analytics'
import {
  customConnectBody,
  customConnectSuccessText,
  describeCustomConnectError,
} from '../../lib/data-vault/custom-connect'
import { buildDatavaultSaveBody, datasourceState } from '../../lib/data-vault/datasource'
import {
  connectorOf,
  type DataVaultMethod,
  type FieldValues,
  type FormAction,
  isBlank,
  isOneClick,
  readForm,
} from '../../lib/data-vault/form'
import { patchesIn, withoutPatches } from '../../lib/data-vault/parse-form'
import { buildFormReply } from '../../lib/data-vault/reply'
import { recordsOf, textOf } from '../../lib/records'
import { runTurn } from '../settle/turn-ends'
import { isBusy, workOf } from '../store/work'
import { connectionsChanged } from '../data/connections'
import {
  changeForm,
  clearDataVaultForm,
  getDataVaultFormSpec,
  pendingTestIn,
  type ReplacedConnection,
  setPendingConfirmation,
} from '../store/data-vault-forms'
import {
  endProgress,
  type FormPlace,
  patch,
  setBusy,
  showError,
  showProgress,
  showSuccess,
  tellAgent,
} from './outcome'
import { signInToProvider, signInWithOwnClient } from './sign-in'

const t = sharedTranslator('library')

/** What the person pressed, with what they had filled in. */
export interface FormSubmission {
  readonly action: Pick<FormAction, 'id' | 'kind'>
  /** Without the fields that were skipped. */
  readonly values: FieldValues
  readonly skipped: readonly string[]
  readonly method: DataVaultMethod | null
  readonly label: string
  /** They agreed that this connection goes. */
  readonly replaceName?: string
}

export const placeOf = (conversationId: string): FormPlace | null => {
  const spec = getDataVaultFormSpec(conversationId)
  return spec && { work: workOf(conversationId), form: readForm(spec) }
}

export async function submitForm(conversationId: string, given: FormSubmission): Promise<void> {
  const place = placeOf(conversationId)
  if (!place) return
  changeForm(conversationId, { error: '', replaces: null })
  const { form, work } = place
  const { action, method } = given
  const isPrimary = action.kind === 'primary'
  if (form._custom_connect) {
    return action.kind === 'cancel' ? clearDataVaultForm(work.id) : connectCustom(place, given)
  }
  if (form._is_error) return isPrimary ? askAgain(place) : clearDataVaultForm(work.id)
  if (action.kind === 'cancel') {
    return tellAgent(place, buildFormReply(form, action, { skipped: given.skipped }).text)
  }
  if (isPrimary && needsPostHogProject(place, given)) return choosePostHogProject(place, given)
  if (isPrimary && method && isOneClick(method.id)) {
    return signInToProvider(place, method, given.values)
  }
  if (isPrimary && method?.submit_action === 'oauth_launch') {
    const name = nameFor(place, given)
    const methodId = methodIdOf(given) ?? method.id
    return signInWithOwnClient(place, { ...given, method, methodId, name })
  }
  return form._cloud_datasource ? saveDatabase(place, given) : submitToServer(place, given)
}

const methodIdOf = ({ method }: FormSubmission): string | null =>
  method && (method._underlying_method || method.id)

const nameFor = ({ form }: FormPlace, { replaceName }: FormSubmission): string =>
  replaceName ?? form._existing_name ?? form.name ?? ''

/** The agent wrote a form that nobody can read. */
function askAgain(place: FormPlace): void {
  const why = place.form.form_error ? ` (${place.form.form_error})` : ''
  tellAgent(
    place,
    `The data-vault-form spec you just emitted did not parse as valid JSON${why}. Please call \`request_credentials\` again — the tool returns the block already formatted, so you only need to provide the spec object and include the returned markdown verbatim.`,
  )
}

// --- An ordinary form --------------------------------------------------------------------------

async function submitToServer(place: FormPlace, given: FormSubmission): Promise<void> {
  const { form, work } = place
  const spec = getDataVaultFormSpec(work.id) ?? {}
  const method = methodIdOf(given)
  const submission = {
    formId: form.form_id ?? '',
    formSpec: { ...spec, auth_method: method, selected_method: given.method?.id ?? null },
    values: { ...withPostHogProject(form, given.values), user_label: given.label },
    skipped: given.skipped,
    method,
  }
  const name = nameFor(place, given)
  setBusy(place, true)
  const replaces = name ? null : await findReplaced(submission)
  if (replaces) return changeForm(work.id, { replaces, busy: false })
  showProgress(place, t('dataVault.testing'))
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
  const found = await fetchSubmissionReplaces(submission).catch((error: unknown) => {
    console.warn('Could not check whether this connection replaces a saved one', error)
    return null
  })
  return isRecord(found) ? { name: textOf(found['name']), label: textOf(found['label']) } : null
}

/** The form learns from the turn's words and events how it fares. */
function formCallbacks(place: FormPlace, callbacks: TurnCallbacks): TurnCallbacks {
  const { work, form } = place
  let text = ''
  let shown = 0
  let applied = 0
  return {
    ...callbacks,
    onEvent(event) {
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
      for (const changes of patches.slice(applied)) patch(place, changes)
      applied = patches.length
      const words = withoutPatches(text)
      if (words.length > shown) callbacks.onEvent?.({ ...event, delta: words.slice(shown) })
      shown = Math.max(shown, words.length)
    },
    onDone(id, event) {
      const response = isRecord(event?.['response']) ? event['response'] : {}
      if (response['status'] === 'success') {
        patch(place, { _is_success: true, _is_probing: false, form_error: null })
        trackDataSourceConnected(connectorOf(form))
      } else patch(place, { _is_probing: false })
      setBusy(place, false)
      connectionsChanged()
      callbacks.onDone?.(id, event)
    },
    onError(message, details) {
      endProgress(place, message || sharedTranslator('app')('tasks.formSubmitFailed'))
      callbacks.onError?.(message, details)
    },
  }
}

// --- A database that an organisation's server connects to --------------------------------------

async function saveDatabase(place: FormPlace, given: FormSubmission): Promise<void> {
  const { form } = place
  setBusy(place, true)
  try {
    const method = methodIdOf(given) ?? form.selected_method ?? null
    const name = given.label || nameFor(place, given)
    const body = buildDatavaultSaveBody(form, method, given.values, name)
    const edited = form._datasource_edit
    const saved = edited
      ? await editDatasourceConnection(textOf(edited['id']), body, edited['expectedRevision'])
      : await createDatasourceConnection(body)
    const answer = isRecord(saved) ? saved : {}
    showDatabaseState(place, answer, name)
    connectionsChanged()
  } catch (error) {
    const isStale = error instanceof ApiError && error.code === 'stale_version'
    showError(
      place,
      isStale ? t('dataVault.staleVersion') : messageOf(error) || t('dataVault.submitFailed'),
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
    case 'pending':
      patch(place, { _datasource_pending: true, title, subtitle: detail })
      return endProgress(place, null)
    case 'failed':
      // The next try changes what is there already.
      if (id) patch(place, { _datasource_edit: { id, expectedRevision: answer['revision'] } })
      patch(place, { subtitle: t('dataVault.datasource.retryNote') })
      return endProgress(place, hint || detail || title)
  }
}

// --- A connector that the agent built ----------------------------------------------------------

async function connectCustom(place: FormPlace, given: FormSubmission): Promise<void> {
  const { connectorId, label: own } = place.form._custom_connect ?? {}
  const label = given.label.trim() || textOf(own)
  setBusy(place, true)
  try {
    const body = customConnectBody(given.values, label)
    const answer = await connectCustomConnector(textOf(connectorId), body)
    const name = (isRecord(answer) && textOf(answer['name'])) || label
    const subtitle = customConnectSuccessText(place.form, given.values, given.skipped)
    showSuccess(place, {
      title: sharedTranslator('library')('dataVault.customConnect.connected', { name }),
      subtitle,
    })
  } catch (error) {
    endProgress(place, describeCustomConnectError(error instanceof ApiError ? error : {}))
  }
}

// --- PostHog, which wants to know the project --------------------------------------------------

const PROJECT_FIELDS = ['project_id', 'posthog_project_choice'] as const

const needsPostHogProject = ({ form }: FormPlace, { method, values }: FormSubmission): boolean =>
  connectorOf(form) === 'posthog' &&
  method?.id !== 'browser_oauth_builtin' &&
  PROJECT_FIELDS.every((name) => isBlank(values[name]))

async function choosePostHogProject(place: FormPlace, given: FormSubmission): Promise<void> {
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
    showError(place, messageOf(error) || t('dataVault.posthog.findFailed'))
  }
}

function withPostHogProject(form: FormPlace['form'], values: FieldValues): FieldValues {
  if (connectorOf(form) !== 'posthog') return values
  const { posthog_project_choice: choice = '', ...others } = values
  return isBlank(others['project_id']) ? { ...others, project_id: choice } : others
}
