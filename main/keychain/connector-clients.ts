/** Names of the values with which this app's own client signs in to a service. */
interface ConnectorClient {
  readonly clientIdVar: string
  /** None where the service asks for proof by key alone. */
  readonly clientSecretVar?: string
}

const client = (name: string): ConnectorClient => ({
  clientIdVar: `${name}_CLIENT_ID`,
  clientSecretVar: `${name}_CLIENT_SECRET`,
})
const publicClient = (name: string): ConnectorClient => ({ clientIdVar: `${name}_CLIENT_ID` })

/** The services that a person connects with one click, by the name that the server has for them. */
export const OAUTH_CREDENTIALS: Readonly<Record<string, ConnectorClient>> = {
  google_drive: client('GOOGLE_DRIVE'),
  google_calendar: client('GOOGLE_CALENDAR'),
  gmail: client('GMAIL'),
  google_ads: client('GOOGLE_ADS'),
  google_analytics_4: client('GOOGLE_ANALYTICS'),
  linear: client('LINEAR'),
  github: client('GITHUB'),
  supabase: client('SUPABASE'),
  posthog: publicClient('POSTHOG'),
  hubspot: client('HUBSPOT'),
  notion: publicClient('NOTION'),
  slack: client('SLACK'),
}

export const isOAuthEngine = (engine: string): boolean => Object.hasOwn(OAUTH_CREDENTIALS, engine)

/** All that an installer brings along. No value is part of the app. */
export const STATIC_CREDENTIAL_KEYS: readonly string[] = [
  ...Object.values(OAUTH_CREDENTIALS).flatMap(({ clientIdVar, clientSecretVar }) =>
    clientSecretVar ? [clientIdVar, clientSecretVar] : [clientIdVar],
  ),
  'GOOGLE_PICKER_API_KEY',
]
