import { type JsonRecord, textOf } from '../../../../shared/json'
import { serverUiLocale, sharedTranslator } from '../../../lib/i18n'
import { shaped, type Shaped } from '../../lib/records'
import { BASE, apiJson, apiRecord, authFetch, route, sending, toApiError, withQuery } from '../core'
import {
  failed,
  openTurnStream,
  type StreamController,
  type StreamWords,
  type TurnCallbacks,
} from '../turn-stream'
import { SUBMISSIONS } from './connector-test'

/** Stands in the forms of saved connections for a secret that the person did not type again. */
export const CONNECTIONS_VAULT_KEEP = 'VEKKO_VAULT_KEEP'

/** What a person filled in where the agent asked for access to a service. */
export interface VaultSubmission {
  readonly formId: string
  /** The task that asked. */
  readonly conversationId?: string | null
  /** The form as the agent gave it. */
  readonly formSpec?: JsonRecord | null
  readonly values?: JsonRecord | null
  /** The names of fields that were left out. */
  readonly skipped?: readonly string[] | null
  readonly name?: string | null
  readonly method?: string | null
}

const submissionBody = (submission: VaultSubmission): object => {
  const { formId, conversationId, formSpec, values, skipped, name, method } = submission
  return {
    form_id: formId,
    conversation_id: conversationId ?? null,
    name: name || textOf(formSpec?.['_existing_name']) || textOf(formSpec?.['name']),
    method: method ?? null,
    values: values ?? {},
    skipped: skipped ?? [],
    form_spec: formSpec ?? null,
  }
}

const submit = (submission: VaultSubmission, signal?: AbortSignal): Promise<Response> =>
  authFetch(BASE + SUBMISSIONS, {
    ...sending('POST', submissionBody(submission)),
    headers: {
      'Content-Type': 'application/json',
      Accept: 'text/event-stream',
      // The answer becomes a message of the agent.
      'Accept-Language': serverUiLocale(),
    },
    signal,
  })

const refusal = (response: Response) =>
  toApiError(response, `Form submit failed (${response.status})`)

const submissionWords: StreamWords = (end) =>
  sharedTranslator('library')(`dataVault.submission.${end}`)

/** Submits a form and follows the turn with which the agent goes on. */
export const streamDataVaultSubmission = (
  submission: VaultSubmission & TurnCallbacks & { readonly idleTimeoutMs?: number },
): StreamController =>
  openTurnStream(
    {
      open: (signal) => submit(submission, signal),
      async refused(response) {
        const { message, code, status } = await refusal(response)
        return failed(message, { code: code ?? 'stream_error', http_status: status })
      },
      errorCode: 'stream_error',
      conversationId: submission.conversationId ?? null,
      idleTimeoutMs: submission.idleTimeoutMs,
      words: submissionWords,
      doneWith: ['response.completed'],
    },
    submission,
  )

/**
 * The same for callers who only need it done.
 * @planned
 */
export async function submitDataVaultForm(
  submission: VaultSubmission,
): Promise<{ readonly status: 'streamed'; readonly body: string }> {
  const response = await submit(submission)
  if (!response.ok) throw await refusal(response)
  return { status: 'streamed', body: await response.text() }
}

/** The saved connection that a form would replace. Null for none. */
export async function fetchSubmissionReplaces(
  submission: Omit<VaultSubmission, 'conversationId' | 'name'>,
): Promise<unknown> {
  const body = { ...submissionBody(submission), name: '', conversation_id: undefined }
  return (await apiRecord(`${SUBMISSIONS}/replaces`, sending('POST', body)))['replaces'] ?? null
}

// --- Saving a connection without the agent --------------------------------------------------

const saving =
  (how: 'save' | 'validate-and-save') =>
  (connectorId: string, fields: JsonRecord): Promise<JsonRecord> => {
    const body = { connector_id: connectorId, ...fields }
    return apiRecord(`/connectors/connections/${how}`, sending('POST', body))
  }

export const saveConnector = saving('save')
export const validateAndSaveConnector = saving('validate-and-save')

// --- What a test of a connection may ask the person -----------------------------------------

/** Lets the test reach an address in a private network. */
export const allowConnectorTestHost = (approvalId: string): Promise<unknown> =>
  apiJson(`${SUBMISSIONS}/allow-private`, sending('POST', { approval_id: approvalId }))

export const confirmConnectorTest = (confirmId: string): Promise<unknown> =>
  apiJson(`${SUBMISSIONS}/confirm`, sending('POST', { confirm_id: confirmId }))

// --- Signing in to a service ----------------------------------------------------------------

const SIGN_IN = { authUrl: 'text', state: 'text' } as const
const SIGN_IN_STATUS = { status: 'text', error: 'text', label: 'text' } as const

export const startConnectorOAuth = async (
  connectorId: string,
  options: {
    readonly method?: string | null
    readonly name?: string
    readonly clientId?: string
    readonly clientSecret?: string
    readonly extraFields?: JsonRecord
  } = {},
): Promise<Shaped<typeof SIGN_IN>> => {
  const { method, name, clientId, clientSecret, extraFields } = options
  const body = {
    method: method || null,
    name: name ?? '',
    client_id: clientId ?? '',
    client_secret: clientSecret ?? '',
    extra_fields: extraFields ?? {},
  }
  const path = route`/connectors/oauth/${connectorId}/start`
  return shaped(await apiRecord(path, sending('POST', body)), SIGN_IN)
}

/** `status` is "success", "error" or "expired"; anything else means to wait on. */
export const pollConnectorOAuth = async (state: string): Promise<Shaped<typeof SIGN_IN_STATUS>> =>
  shaped(await apiRecord(withQuery('/connectors/oauth/status', { state })), SIGN_IN_STATUS)

export const discoverPostHogProjects = ({
  personalApiKey,
  host,
  customHost,
}: {
  readonly personalApiKey: string
  readonly host: string
  readonly customHost?: string | null
}): Promise<JsonRecord> => {
  const body = { personal_api_key: personalApiKey, host, custom_host: customHost || null }
  return apiRecord('/connectors/posthog/projects', sending('POST', body))
}
