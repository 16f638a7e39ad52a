import { asText, type JsonRecord, recordsOf } from '../../shared/json'
import { databaseMethod, keyMethod, ownClientMethod, sharePointMethod } from './forms'
import type { Field, Method } from './forms'

/** A service that can be connected, as the page lists it. */
export interface Connector {
  readonly id: string
  readonly label: string
  readonly description: string
  readonly category: string
  readonly aliases: readonly string[]
  readonly logo: string
  readonly featured: boolean
  readonly notice?: string
  /** The agent built it. */
  readonly custom?: true
  readonly form: {
    readonly form_id: string
    readonly title: string
    readonly engine: string
    readonly logo: string
    readonly methods: readonly Method[]
    /** What it is good for, once it is connected. */
    readonly saved_text: string
  }
}

/** The agent of this server has tools of MCP servers, and no others. */
export const PRACTICE = 'For practice: in tasks, the agent here uses MCP servers only.'

type Row = readonly [
  id: string,
  label: string,
  category: string,
  logo: string,
  description: string,
  aliases?: string,
]

/** Connected with one click. */
const ACCOUNTS: readonly Row[] = [
  ['google_drive', 'Google Drive', 'files', 'folder', 'Find, read and write files', 'docs'],
  ['gmail', 'Gmail', 'communication', 'mail', 'Read mail and draft replies', 'email mailbox'],
  ['google_calendar', 'Google Calendar', 'scheduling', 'calendar', 'See what is planned'],
  ['google_ads', 'Google Ads', 'ads', 'target', 'Campaigns and what they cost'],
  [
    'google_analytics_4',
    'Google Analytics 4',
    'analytics',
    'chartLine',
    'Visits, pages and where people come from',
    'ga4 web statistics',
  ],
  ['github', 'GitHub', 'engineering', 'branch', 'Repositories, issues and reviews', 'code'],
  ['linear', 'Linear', 'productivity', 'taskCheck', 'Issues and who has them', 'tickets'],
  ['slack', 'Slack', 'communication', 'chats', 'Search channels and post to them', 'chat'],
  ['supabase', 'Supabase', 'database', 'database', 'Projects and their tables', 'postgres'],
  ['posthog', 'PostHog', 'analytics', 'chartColumn', 'What people do in your product'],
  ['notion', 'Notion', 'productivity', 'doc', 'Search pages and databases', 'wiki'],
  ['hubspot', 'HubSpot', 'crm', 'people', 'Customers, deals and notes', 'sales'],
]
/** What those call their keys that people work on code with. */
const OWN_KEYS: Readonly<Record<string, Partial<Method>>> = {
  github: { id: 'fine-grained-pat', label: 'Personal access token' },
  linear: { id: 'personal-api-key', label: 'Personal API key' },
}
/** Their tokens are for the service's own tool server. */
const BY_TOOL_SERVER: readonly string[] = ['notion', 'hubspot']
const FEATURED: readonly string[] = [
  'google_drive',
  'gmail',
  'google_calendar',
  'notion',
  'postgres',
  'sharepoint',
]

const DATABASES: readonly (readonly [port: string, row: Row])[] = [
  ['5432', ['postgres', 'Postgres', 'database', 'database', 'Query tables, read only', 'sql']],
  ['3306', ['mysql', 'MySQL', 'database', 'database', 'Query tables, read only', 'sql mariadb']],
]

const BY_KEY: readonly Row[] = [
  ['airtable', 'Airtable', 'productivity', 'table', 'Read and change bases'],
  ['stripe', 'Stripe', 'billing', 'card', 'Payments, customers and payouts', 'money'],
  ['typeform', 'Typeform', 'forms', 'plan', 'Forms and what people answered', 'survey'],
]

const SHAREPOINT: Row = [
  'sharepoint',
  'SharePoint',
  'files',
  'building',
  'Read the sites you name',
  'microsoft office',
]

/** Where people sign in: with the service itself, for which a trial has one address. */
const oauthBlock = (origin: string, service: string) => ({
  auth_url: `${origin}/authorize?${new URLSearchParams({ service })}`,
  token_url: `${origin}/token`,
  revoke_url: `${origin}/revoke`,
  scopes: ['read'],
})

const consent = (id: string, label: string, origin: string): Method => ({
  id: BY_TOOL_SERVER.includes(id) ? 'mcp' : 'browser_oauth_builtin',
  label: `Sign in with ${label}`,
  description: 'You agree in your browser, and that is all.',
  recommended: true,
  fields: [],
  oauth: { ...oauthBlock(origin, label), service_id: id },
})

const connector = (row: Row, methods: readonly Method[]): Connector => {
  const [id, label, category, logo, description, aliases = ''] = row
  return {
    id,
    label,
    description,
    category,
    aliases: aliases.split(' ').filter(Boolean),
    logo,
    featured: FEATURED.includes(id),
    form: {
      form_id: `fm_${id}`,
      title: `Connect ${label}`,
      engine: id,
      logo,
      methods,
      saved_text: `Saved to the data vault. ${PRACTICE}`,
    },
  }
}

/** @param origin the stand-in of all services; without it, none can be signed in to */
export const catalogueWith = (origin: string): readonly Connector[] => [
  ...ACCOUNTS.map((row) => {
    const [id, label] = row
    return connector(row, [
      ...(origin ? [consent(id, label, origin)] : []),
      ...(origin ? [ownClientMethod(label, oauthBlock(origin, label))] : []),
      keyMethod(label, OWN_KEYS[id]),
    ])
  }),
  ...DATABASES.map(([port, row]) => connector(row, [databaseMethod(port)])),
  ...BY_KEY.map((row) => connector(row, [keyMethod(row[1])])),
  { ...connector(SHAREPOINT, [sharePointMethod]), notice: 'Needs an app that an admin registers.' },
]

/** A connector as the agent wrote it. Null for what names none. */
export function readDraft(draft: JsonRecord): Connector | null {
  const id = asText(draft.connector_id)
  const label = asText(draft.label) || id
  if (!/^[a-z\d_-]{1,64}$/.test(id)) return null
  const fields = recordsOf(draft.fields).map((field): Field => ({
    name: asText(field.name),
    label: asText(field.label) || asText(field.name),
    type: field.secret === true ? 'password' : 'text',
    secret: field.secret === true,
    required: field.required === true,
    placeholder: asText(field.placeholder),
    help: asText(field.help),
  }))
  const method = {
    id: 'own',
    label: `Access to ${label}`,
    description: asText(draft.usage_notes),
    fields,
  }
  const about = asText(draft.description)
  return { ...connector([id, label, 'other', '', about], [method]), custom: true }
}
