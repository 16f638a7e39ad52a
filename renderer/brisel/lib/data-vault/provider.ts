/*
 * Turns a connector's form into what people read about its service: a name, a website and a
 * message that asks for the browser instead. Both tables are keyed by connector id and read
 * through Object.hasOwn, so that an id such as "constructor" finds nothing inherited. The name
 * falls back step by step to a general term, whereas a service without a listed website gives
 * null.
 */
import { sharedTranslator } from '../../../lib/i18n'
import { connectorOf, type DataVaultForm } from './form'

/**
 * Asked before the title case, which would make "Github" of github and "Gcp" of gcp.
 */
const PROVIDER_DISPLAY_NAMES: Readonly<Record<string, string>> = {
  github: 'GitHub',
  gmail: 'Gmail',
  gcp: 'Google Cloud',
  google_drive: 'Google Drive',
  google_ads: 'Google Ads',
  google_analytics_4: 'Google Analytics 4',
  google_calendar: 'Google Calendar',
  linear: 'Linear',
}

/** "zoho_books" reads as "Zoho Books". */
const titleCaseId = (id: string): string =>
  id
    .split(/[_-]+/)
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')

/** What people call the service that a form is for. */
export function providerLabel(form: DataVaultForm | null): string {
  // An empty engine gives way to _connector_id as well, which ?? would not do.
  const id = form?.engine || form?._connector_id || ''
  // The first answer that is not empty wins. The title "Connect Google Drive" gives "Google
  // Drive", while "Connect " leaves nothing and the id is asked next. A null form has neither
  // label, title nor id, so it ends at the translated term.
  return (
    form?.label ||
    form?.title?.replace(/^connect /i, '').trim() ||
    (Object.hasOwn(PROVIDER_DISPLAY_NAMES, id) ? PROVIDER_DISPLAY_NAMES[id] : titleCaseId(id)) ||
    sharedTranslator('library')('dataVault.theProvider')
  )
}

/** Where people use a service without a connection. */
const WEBSITES: Readonly<Record<string, string>> = {
  airtable: 'https://airtable.com',
  asana: 'https://app.asana.com',
  attio: 'https://app.attio.com',
  basecamp: 'https://launchpad.37signals.com',
  calendly: 'https://calendly.com/app',
  clickup: 'https://app.clickup.com',
  coda: 'https://coda.io/docs',
  discord: 'https://discord.com/app',
  docusign: 'https://apps.docusign.com',
  figma: 'https://www.figma.com/files',
  freshbooks: 'https://my.freshbooks.com',
  github: 'https://github.com',
  gitlab: 'https://gitlab.com',
  gmail: 'https://mail.google.com',
  google_ads: 'https://ads.google.com',
  google_analytics_4: 'https://analytics.google.com',
  google_calendar: 'https://calendar.google.com',
  google_drive: 'https://drive.google.com',
  google_search_console: 'https://search.google.com/search-console',
  gusto: 'https://app.gusto.com',
  hubspot: 'https://app.hubspot.com',
  intercom: 'https://app.intercom.com',
  linear: 'https://linear.app',
  linkedin_ads: 'https://www.linkedin.com/campaignmanager',
  mailchimp: 'https://login.mailchimp.com',
  meta_ads: 'https://adsmanager.facebook.com',
  microsoft_teams: 'https://teams.microsoft.com',
  monday: 'https://auth.monday.com',
  notion: 'https://www.notion.so',
  outlook: 'https://outlook.office.com',
  pipedrive: 'https://app.pipedrive.com',
  quickbooks: 'https://qbo.intuit.com',
  salesforce: 'https://login.salesforce.com',
  slack: 'https://app.slack.com',
  spotify: 'https://open.spotify.com',
  stripe: 'https://dashboard.stripe.com',
  todoist: 'https://app.todoist.com',
  trello: 'https://trello.com',
  typeform: 'https://admin.typeform.com',
  xero: 'https://go.xero.com',
}

/**
 * The label and title of the form play no part in the lookup here. Callers have to deal with null
 * before they build the message below, which takes a plain string as its address.
 */
export const providerWebsite = (form: DataVaultForm): string | null => {
  const id = connectorOf(form)
  return Object.hasOwn(WEBSITES, id) ? (WEBSITES[id] ?? null) : null
}

/** What the chat says for a person who would rather not connect. */
export const browserInsteadMessage = (name: string, address: string): string =>
  `Don't connect ${name}. Use ${name}'s website in the browser instead (${address}). If it asks me to sign in, hand the browser to me.`
