/** The issues and pull requests that tasks are about, and the accounts that can read them. */
import { sharedTranslator } from '../../../lib/i18n'
import type { SourceContext } from '../../api/coding/records/session'
import { safeWebLink } from './web-links'

const LABELS = { github: 'GitHub', linear: 'Linear' } as const
export type WorkProvider = keyof typeof LABELS
export const WORK_PROVIDERS = ['github', 'linear'] as const satisfies readonly WorkProvider[]

const isWorkProvider = (provider: string): provider is WorkProvider =>
  Object.hasOwn(LABELS, provider)

export const providerLabel = (provider: string): string =>
  isWorkProvider(provider) ? LABELS[provider] : 'Slack'

export interface WorkLink {
  readonly provider: WorkProvider
  readonly kind: 'issue' | 'pull_request'
  readonly url: string
}

const LINEAR = 'linear.app'
const LINEAR_ID = /^[a-z][a-z\d]*-\d+$/i

/** Undefined where a text leads to no single issue. GitHub is run under many names: any host may be one. */
export function parseIssueLink(text: string): WorkLink | undefined {
  const url = safeWebLink(text)
  if (url === undefined) return undefined
  const { hostname, pathname } = new URL(url)
  const parts = pathname.split('/').filter(Boolean)
  if (hostname === LINEAR || hostname.endsWith(`.${LINEAR}`)) {
    const place = parts.findIndex((part) => part.toLowerCase() === 'issue')
    const id = (place < 0 ? parts.at(-1) : parts[place + 1]) ?? ''
    return LINEAR_ID.test(id) ? { provider: 'linear', kind: 'issue', url } : undefined
  }
  const [, , what, number = ''] = parts
  if (!/^\d+$/.test(number) || (what !== 'issues' && what !== 'pull')) return undefined
  return { provider: 'github', kind: what === 'pull' ? 'pull_request' : 'issue', url }
}

/** An account of a service where people keep their work, as a project holds it. */
export interface WorkConnection {
  readonly provider: string
  readonly name: string
  readonly label: string
}

interface NamedAccount {
  readonly name: string
  readonly display_name?: string
  readonly user_label?: string
  readonly label?: string
}

/** What people call an account, or else what it calls itself. */
export const accountLabel = (account: NamedAccount): string =>
  account.display_name || account.user_label || account.label || account.name

interface Integration extends NamedAccount {
  readonly engine: string
  readonly status?: string
}

/** Those of all the person's connections that lead to work and can be used. */
export function connectionsFromIntegrations(
  integrations: readonly Integration[],
): readonly WorkConnection[] {
  const byKey = new Map<string, WorkConnection>()
  for (const integration of integrations) {
    const { engine, name, status } = integration
    const key = `${engine}:${name}`
    if (!isWorkProvider(engine) || status === 'needs_reconnect' || byKey.has(key)) continue
    byKey.set(key, { provider: engine, name, label: accountLabel(integration) })
  }
  return [...byKey.values()]
}

/**
 * The account that reads a link.
 * @param name where empty, only a single one is certain enough
 */
export function matchConnection(
  connections: readonly WorkConnection[],
  { provider }: Pick<WorkLink, 'provider'>,
  name?: string,
): WorkConnection | undefined {
  const fitting = connections.filter((one) => one.provider === provider)
  if (name) return fitting.find((one) => one.name === name)
  return fitting.length === 1 ? fitting[0] : undefined
}

export const sourceContextLabel = (item: SourceContext): string =>
  item.external_id || item.title || providerLabel(item.provider)

export function sourceContextMeta({ state, comments, attachments }: SourceContext): string {
  const t = sharedTranslator('code')
  return [
    state,
    comments.length > 0 && t('developerTools.comments', { count: comments.length }),
    attachments.length > 0 && t('developerTools.attachments', { count: attachments.length }),
  ]
    .filter(Boolean)
    .join(' · ')
}
