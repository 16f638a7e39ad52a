import { sharedTranslator } from '../../../../lib/i18n'
import type { ConnectorEntry } from '../../../api/connections/connectors'

/** Services whose purpose the app says in the person's language. */
const KNOWN = [
  'google_drive',
  'gmail',
  'google_calendar',
  'google_ads',
  'google_analytics_4',
  'github',
  'linear',
  'slack',
  'supabase',
  'posthog',
  'notion',
  'hubspot',
  'postgres',
  'mysql',
  'airtable',
  'stripe',
  'typeform',
  'sharepoint',
] as const

/** What a service is good for. One that the agent built says so itself. */
export function connectorAbout({ id, description = '', custom }: ConnectorEntry): string {
  const known = custom ? undefined : KNOWN.find((name) => name === id)
  return known ? sharedTranslator('library')(`connectorAbout.${known}`) : description
}
