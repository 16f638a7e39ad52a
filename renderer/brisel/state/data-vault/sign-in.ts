/** Forms that need consent in the person's browser. */
import { asRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf, readable } from '../../../lib/message-of'
import { pause } from '../../../lib/pause'
import { host } from '../../../platform/host'
import { pollConnectorOAuth, saveConnector, startConnectorOAuth } from '../../api/connections/vault'
import {
  connectorOf,
  type DataVaultMethod,
  type FieldValues,
  isBlank,
} from '../../lib/data-vault/form'
import { ownClientOAuth } from '../../lib/data-vault/own-client'
import { providerLabel } from '../../lib/data-vault/provider'
import { catalogue, reloadCatalogue } from '../connections/catalogue'
import { signInSettled } from '../data/connections'
import { signInInBrowser } from './in-browser'
import {
  endProgress,
  type FormPlace,
  patch,
  setBusy,
  showConnected,
  showError,
  showProgress,
  tellAgent,
} from './outcome'

/**
 * With the limit below this allows 120 000 / 3 000 = 40 looks.
 */
const OAUTH_POLL_MS = 3000
const OAUTH_POLL_LIMIT_MS = 120_000

/** The person changed their mind, or began another sign-in. */
const CANCELLED = 'cancelled'

const t = sharedTranslator('library')

/** With the app's own client: nothing to fill in but what the service wants beside it. */
export async function signInToProvider(
  place: FormPlace,
  method: DataVaultMethod,
  values: FieldValues,
): Promise<void> {
  // On the desktop the host runs the whole sign-in and answers once; on the web the server runs it
  // and has to be polled. Busy is set before the two part, so each road must clear it on its own
  // ends.
  const provider = providerLabel(place.form)
  setBusy(place, true)
  if (!host.isDesktop) return signInOnTheWeb(place, method, values)
  showProgress(place, t('dataVault.oauth.waiting', { provider }))
  try {
    const extraFields = filledIn(values)
    // The form's own engine comes first, then its connector, and google_drive where it has
    // neither.
    const engine = place.form.engine || connectorOf(place.form) || 'google_drive'
    const result = await signInInBrowser(place.work, {
      engine,
      name: place.form._existing_name || textOf(values['label']),
      ...(Object.keys(extraFields).length > 0 && { extraFields }),
    })
    // Given up: another sign-in or no form at all may be there now, so neither busy nor progress
    // may be touched from here.
    if (!result) return
    // Thrown, so that a refusal and a failed call end the progress in the same catch.
    if (!result.ok) throw new Error(readable(result.reason, t('dataVault.oauth.failed')))
    if ('name' in result) signInSettled({ engine, name: result.name })
    showConnected(place, provider)
    // Who filled something in did it for a task that waits.
    if (method.fields.length > 0) tellConnected(place, provider)
  } catch (error) {
    const reason = messageOf(error)
    // Cancelling is no error: the form becomes usable again without a message. An empty reason
    // falls back to the general one.
    endProgress(place, reason === CANCELLED ? null : reason || t('dataVault.oauth.failed'))
  }
}

/**
 * Drops what is blank or not a string: { site: "shop", label: "" } becomes { site: "shop" }. When
 * nothing is left, the caller leaves extraFields out altogether.
 */
const filledIn = (values: FieldValues): Readonly<Record<string, string>> =>
  Object.fromEntries(
    Object.entries(values).flatMap(([name, value]) =>
      typeof value === 'string' && !isBlank(value) ? [[name, value]] : [],
    ),
  )

const tellConnected = (place: FormPlace, provider: string): void =>
  tellAgent(place, `Connected ${provider} — saved to the data vault.`)

async function signInOnTheWeb(
  place: FormPlace,
  method: DataVaultMethod,
  values: FieldValues,
): Promise<void> {
  const provider = providerLabel(place.form)
  const service = textOf(method.oauth?.['service_id'])
  // No progress is shown yet at this point, so showError is enough; it also clears the busy that
  // signInToProvider set.
  if (!service) {
    return showError(place, t('dataVault.oauth.noConfig', { engine: connectorOf(place.form) }))
  }
  try {
    const { authUrl, state } = await startConnectorOAuth(service, { extraFields: values })
    // Both are needed: the address to open, and the state by which pollSignIn asks how it went.
    if (!authUrl || !state) {
      throw new Error(t('dataVault.oauth.startFailedServer', { provider }))
    }
    await host.openExternal(authUrl)
    // Comes after the window was opened, so the form does not claim to wait for a sign-in that
    // never started.
    showProgress(place, t('dataVault.oauth.waiting', { provider }))
    const result = await pollSignIn(state, OAUTH_POLL_MS, OAUTH_POLL_LIMIT_MS)
    if (result.status === 'success') {
      // The person is in the other window still.
      window.focus()
      showConnected(place, provider)
    } else if (result.status === 'error') {
      // Whatever is neither success nor error, "expired" as well as "timeout", gets the timeout
      // message below.
      endProgress(place, readable(result.error, t('dataVault.oauth.signInFailed')))
    } else endProgress(place, t('dataVault.oauth.timeout'))
  } catch (error) {
    endProgress(place, messageOf(error, t('dataVault.oauth.startFailed', { provider })))
  }
}

type SignInStatus = Awaited<ReturnType<typeof pollConnectorOAuth>>

/** Looks again and again until the sign-in has ended. A look that fails is left out. */
async function pollSignIn(state: string, everyMs: number, limitMs: number): Promise<SignInStatus> {
  // Counts the pauses only, so slow answers stretch the whole wait beyond limitMs. The first look
  // comes after one pause, not at once.
  for (let waited = 0; waited < limitMs; waited += everyMs) {
    await pause(everyMs)
    const answer = await pollConnectorOAuth(state).catch((): SignInStatus => ({}))
    // Any other status, and the empty answer that stands for a failed look, means waiting on.
    if (['success', 'error', 'expired'].includes(answer.status ?? '')) return answer
  }
  // Made up here, not an answer of the server: callers must handle it beside the statuses that
  // they get from there.
  return { status: 'timeout' }
}

// --- With the person's own client --------------------------------------------------------------

export interface OwnClientSubmission {
  /**
   * What was typed in, which may lack the client: signInWithOwnClient first looks for id and
   * secret in the form's OAuth data.
   */
  readonly values: FieldValues
  readonly label: string
  readonly method: DataVaultMethod
  /** As the server calls it. */
  readonly methodId: string
  /**
   * Empty for a new connection; otherwise the save asks to replace the existing one of that name.
   */
  readonly name: string
}

/** Their tokens pass through here once, on the way into the vault. */
export async function signInWithOwnClient(
  place: FormPlace,
  submission: OwnClientSubmission,
): Promise<void> {
  // Loads the catalogue only when it is empty. A reload that brings nothing ends the sign-in
  // below, before a browser opens.
  if (catalogue.get().length === 0) await reloadCatalogue()
  // Without it nobody can say whose addresses the form has.
  if (catalogue.get().length === 0) {
    const provider = providerLabel(place.form)
    return showError(place, t('dataVault.oauth.startFailedServer', { provider }))
  }
  const oauth = ownClientOAuth(place.form, submission.method, catalogue.get())
  const { values } = submission
  const clientId = textOf(oauth['client_id']) || textOf(values['client_id'])
  const clientSecret = textOf(oauth['client_secret']) || textOf(values['client_secret'])
  const { auth_url: authUrl, token_url: tokenUrl, scopes } = oauth
  // The id is required while the secret may stay empty: it is then left out of the saved values.
  if (!clientId) return showError(place, t('dataVault.oauth.missingClientId'))
  // An empty list of scopes passes; only something that is not a list counts as incomplete.
  if (!authUrl || !tokenUrl || !Array.isArray(scopes)) {
    return showError(place, t('dataVault.oauth.incompleteMeta'))
  }
  setBusy(place, true)
  const client = { clientId, clientSecret }
  // From here the web road takes over, where the server gets the client and the tokens never reach
  // this page.
  if (!host.isDesktop) return ownClientOnTheWeb(place, submission, client)
  try {
    const wanted = scopes.map(textOf)
    const result = await signInInBrowser(place.work, {
      authUrl: textOf(authUrl),
      tokenUrl: textOf(tokenUrl),
      ...client,
      scopes: wanted,
      ...ownParameters(oauth),
    })
    if (!result) return
    if (!result.ok) {
      // An empty error clears an older message and ends busy, so a cancelled sign-in leaves the
      // form ready for another try.
      return showError(place, result.reason === CANCELLED ? '' : result.reason)
    }
    const tokens = 'access_token' in result ? result : null
    // The person's values are spread first, so that the client and tokens of this sign-in win over
    // fields of the same name. Without a scope in the answer the requested ones are stored,
    // ["read", "write"] as "read write".
    const saved = await saveConnector(connectorOf(place.form), {
      method: submission.methodId,
      name: submission.name,
      replace_existing: submission.name !== '',
      values: {
        ...values,
        client_id: clientId,
        ...(clientSecret && { client_secret: clientSecret }),
        refresh_token: tokens?.refresh_token ?? '',
        access_token: tokens?.access_token ?? '',
        scope: tokens?.scope ?? wanted.join(' '),
        token_type: tokens?.token_type ?? 'Bearer',
        user_label: submission.label,
      },
    })
    const provider = textOf(saved['label']) || connectorOf(place.form)
    if (textOf(saved['user_label'])) patch(place, { user_label: saved['user_label'] })
    showConnected(place, provider, 'agent')
    tellConnected(place, provider)
  } catch (error) {
    showError(place, messageOf(error, t('dataVault.saveFailed')))
  }
}

/**
 * A port that is not a number is left out entirely instead of being passed on as undefined.
 */
function ownParameters({ extra_auth_params: extra, redirect_port: port }: JsonRecord) {
  const texts = Object.entries(asRecord(extra)).map(
    ([name, value]) => [name, textOf(value)] as const,
  )
  return {
    extraAuthParams: Object.fromEntries(texts),
    ...(typeof port === 'number' && { redirectPort: port }),
  }
}

/**
 * A look every two seconds for up to three minutes of pauses: 180 000 / 2 000 = 90 looks.
 */
const WEB_POLL_MS = 2000
const WEB_POLL_LIMIT_MS = 180_000

async function ownClientOnTheWeb(
  place: FormPlace,
  { methodId }: OwnClientSubmission,
  client: { readonly clientId: string; readonly clientSecret: string },
): Promise<void> {
  const connectorId = place.form._connector_id
  // Checked before the window opens, so that a form without a connector leaves no empty one
  // behind.
  if (!connectorId) return showError(place, t('dataVault.oauth.noBrowserDesktop'))
  // Opened before anything is waited for: a browser holds back a window that comes by itself.
  const opened = window.open('', '_blank')
  try {
    const name = place.form._existing_name ?? ''
    const start = await startConnectorOAuth(connectorId, { method: methodId, name, ...client })
    if (!start.authUrl || !start.state) throw new Error(t('dataVault.oauth.startFlowFailed'))
    // The window is null when the browser held it back; the host then opens the address instead.
    if (opened) opened.location.href = start.authUrl
    else await host.openExternal(start.authUrl)
    const { status, error, label } = await pollSignIn(start.state, WEB_POLL_MS, WEB_POLL_LIMIT_MS)
    // pollSignIn does not throw for a sign-in that went wrong, so each bad end is turned into an
    // error here and shown by the one catch.
    if (status === 'error') throw new Error(error || t('dataVault.oauth.failed'))
    if (status === 'expired') throw new Error(t('dataVault.oauth.expired'))
    if (status !== 'success') throw new Error(t('dataVault.oauth.timeout'))
    showConnected(place, label || connectorId, 'can')
    tellConnected(place, label || connectorId)
  } catch (error) {
    showError(place, messageOf(error, t('dataVault.oauth.startFlowFailed')))
  } finally {
    // Runs on success and failure alike; otherwise a start that failed would leave the empty
    // window standing.
    opened?.close()
  }
}
