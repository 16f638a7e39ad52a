import { asRecord, type JsonRecord } from '../../../../shared/json'
import { type DataVaultForm, type DataVaultMethod, readForm } from './form'

interface KnownService {
  readonly id: string
  /** The agent wrote this one as well. */
  readonly custom?: boolean
  readonly form?: JsonRecord
}

/** They make the answer come back here, and nowhere else. */
const OWN_PARAMETERS = ['redirect_uri', 'state', 'code_challenge', 'code_challenge_method']

/**
 * How a service is signed in to with the person's own client. The agent writes the form and may have been
 * told to by a page it read: a service of the catalogue gets the secrets where the catalogue says.
 */
export function ownClientOAuth(
  form: DataVaultForm,
  method: DataVaultMethod,
  catalogue: readonly KnownService[],
): JsonRecord {
  const written = method.oauth ?? {}
  // A form may name one service for people and another for the server.
  const claimed = [form._connector_id, form.engine]
  const service = catalogue.find(({ id, custom }) => claimed.includes(id) && !custom)
  if (service) {
    const { methods } = readForm(service.form ?? {})
    // Without a sign-in in the catalogue there is none: no form may bring one in the service's name.
    const chosen =
      methods.find(({ id }) => id === method.id) ??
      methods.find(({ oauth: known }) => known?.['token_url'])
    const { oauth = {} } = chosen ?? {}
    const { client_id, client_secret, scopes = oauth['scopes'] } = written
    return { ...oauth, client_id, client_secret, scopes }
  }
  const extra = asRecord(written['extra_auth_params'])
  const harmless = Object.entries(extra).filter(([name]) => !OWN_PARAMETERS.includes(name))
  return { ...written, extra_auth_params: Object.fromEntries(harmless) }
}

/** The host that is given the secrets. Empty for a form that sends none out by itself. */
export function secretsGoTo(
  form: DataVaultForm,
  method: DataVaultMethod | undefined,
  catalogue: readonly KnownService[],
): string {
  if (method?.submit_action !== 'oauth_launch') return ''
  return URL.parse(String(ownClientOAuth(form, method, catalogue)['token_url']))?.host ?? ''
}
