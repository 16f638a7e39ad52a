/*
 * Gets a fresh access token for the file widget, together with the API key and project number that
 * it needs. The client's values come from the server and the refresh token from the stored grants;
 * both go to Google's token endpoint. The whole exchange runs inside betweenRefreshes, because a
 * renewal may replace the refresh token that another one is about to use. Expected failures come
 * back as refusals with a reason.
 */
import type { Refusal } from '../../../shared/ipc-records'
import { isText } from '../../../shared/json'
import { isOAuthEngine } from '../../keychain/connector-clients'
import { describeFetchError } from '../../../node/fetch-error'
import { fetchWithSecret } from '../../../node/system-fetch'
import { clientPath, type ConnectorClientValues, readClient } from '../oauth/connector-spec'
import { grants } from '../oauth/grants'
import { TOKEN_EXCHANGE_TIMEOUT_MS } from '../oauth/oauth-service'
import { providerAddress } from '../oauth/provider-addresses'
import { lifetimeOf, refreshRequest } from '../oauth/refresh-request'
import { betweenRefreshes } from '../oauth/token-refresh'
import { askServer, recordIn } from '../server-requests'

export interface PickerAccess {
  readonly ok: true
  readonly accessToken: string
  /**
   * An ISO time, worked out on this machine's clock when the answer arrives.
   */
  readonly expiresAt: string
  readonly apiKey: string
  /** The project at Google. Without it the widget grants nothing, and doesn't say so. */
  readonly appId: string
}

const refuse = (reason: string): Refusal => ({ ok: false, reason })

/**
 * Takes the digits before the first hyphen: '123-x.apps' gives '123'. An id that doesn't start
 * that way, such as 'x-1', gives empty text.
 */
export const parseAppIdFromClientId = (clientId: string): string =>
  /^(\d+)-/.exec(clientId)?.[1] ?? ''

const world = { ask: askServer, send: fetchWithSecret, held: grants }

/** A token for the widget alone, which is kept nowhere. No other renewal of the account runs meanwhile. */
export const getPickerAccess = (
  engine: string,
  accountEmail: string,
  outside = world,
): Promise<PickerAccess | Refusal> =>
  betweenRefreshes(engine, accountEmail, () => askForAccess(engine, accountEmail, outside))

async function askForAccess(
  engine: string,
  accountEmail: string,
  { ask, send, held }: typeof world,
): Promise<PickerAccess | Refusal> {
  // Comes first because the engine's name goes into the path of the request below.
  if (!isOAuthEngine(engine)) return refuse(`No OAuth credentials configured for "${engine}".`)
  let client: ConnectorClientValues
  try {
    const response = await ask(clientPath(engine))
    if (!response.ok) return refuse(`Credentials endpoint returned ${response.status}.`)
    client = await readClient(response)
  } catch {
    return refuse(`Could not fetch OAuth credentials for "${engine}".`)
  }
  // Checked before the exchange: without this key the widget can't be used, and the token would be
  // fetched for nothing.
  if (!client.pickerApiKey) {
    return refuse('No Google Picker API key configured on the server (GOOGLE_PICKER_API_KEY).')
  }
  // The grant is kept whole, because renew below is given the old one along with its replacement.
  const grant = await held.read(engine, accountEmail)
  if (!grant) return refuse(`No refresh token in keychain for ${engine}:${accountEmail}.`)
  try {
    const tokenUrl = `${providerAddress('googleToken')}/token`
    const renewal = { tokenUrl, refreshToken: grant.token, client }
    const response = await send(tokenUrl, {
      method: 'POST',
      ...refreshRequest(renewal),
      signal: AbortSignal.timeout(TOKEN_EXCHANGE_TIMEOUT_MS),
    })
    if (!response.ok) return refuse(`Token endpoint returned ${response.status}.`)
    const {
      access_token: accessToken,
      expires_in: expiresIn,
      refresh_token: next,
    } = await recordIn(response)
    // Google's stay the same. Should one come all the same, the one before is spent.
    if (isText(next)) await held.renew(engine, accountEmail, grant, next)
    // Checked after the new refresh token is stored, so that one isn't lost even if the answer has
    // no access token.
    if (!isText(accessToken)) return refuse('Token endpoint returned no access token.')
    // The lifetime is in seconds and the clock in milliseconds, hence the factor: 3600 puts the
    // end one hour from now.
    return {
      ok: true,
      accessToken,
      expiresAt: new Date(Date.now() + lifetimeOf(expiresIn) * 1000).toISOString(),
      apiKey: client.pickerApiKey,
      appId: parseAppIdFromClientId(client.clientId),
    }
  } catch (error) {
    // Covers the timeout, an unreadable answer and a failed store of the new refresh token.
    return refuse(`Token exchange failed: ${describeFetchError(error)}`)
  }
}
