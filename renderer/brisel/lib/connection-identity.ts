/*
 * Turns the raw record of a connection into a title and a subtitle, and holds the helpers for
 * initials and dates. Connections to custom MCP servers take a path of their own through
 * `describeAddedServer`. For the others the title is settled first, since each further name is
 * shown only if it adds something to that title.
 */
import { CUSTOM_MCP_ENGINE } from '../../../shared/custom-mcp'
import { sharedTranslator } from '../../lib/i18n'
import { type JsonRecord, textOf } from '../../../shared/json'
import { displayLocale } from './dates/display-locale'

/** How a connection is called: by what it leads to, and by what tells it from others of its kind. */
export interface ConnectionIdentity {
  readonly title: string
  readonly subtitle: string
}

const MOST_SLUG = 24

export function describeConnection(connection: JsonRecord): ConnectionIdentity {
  const engine = textOf(connection['engine'])
  const userLabel = textOf(connection['user_label']).trim()
  const displayName = textOf(connection['display_name']) || textOf(connection['displayName'])
  if (engine === CUSTOM_MCP_ENGINE)
    return describeAddedServer(userLabel, textOf(connection['name']))

  const name = textOf(connection['name']) || textOf(connection['slug']) || 'unnamed'
  const title = textOf(connection['label']) || titleOf(engine)
  const showsName = displayName !== '' && !saysTheSame(displayName, title)
  // The label is also compared with the display name, so that two spellings of one name do not
  // both appear.
  const showsLabel =
    userLabel !== '' && !saysTheSame(userLabel, title) && !saysTheSame(userLabel, displayName)
  const shown = [...(showsLabel ? [userLabel] : []), ...(showsName ? [displayName] : [])]
  // The stored name is added only where no display name is shown. "Orders" with the name "till"
  // gives "Orders · till".
  return { title, subtitle: (showsName ? shown : [...shown, name]).join(' · ') }
}

function describeAddedServer(label: string, name: string): ConnectionIdentity {
  const kind = sharedTranslator('projects')('messages.connectionIdentity.mcpServer')
  const slug = label.toLowerCase().replaceAll(/[^\p{L}\p{N}]+/gu, '-')
  // The trailing dash goes after the cut, because cutting at 24 can leave a new one. A label with
  // no letter or digit ends up empty and becomes "mcp".
  const short = slug.replace(/^-/, '').slice(0, MOST_SLUG).replace(/-$/, '') || 'mcp'
  return { title: label || kind, subtitle: `${kind} · ${short}-${name.slice(-6)}` }
}

function titleOf(engine: string): string {
  return isUnrecognizedEngine(engine)
    ? sharedTranslator('projects')('messages.connectionIdentity.unrecognizedConnector')
    : inWords(engine || 'unknown')
}

/** "needs_check" as "Needs Check". */
export const inWords = (name: string): string =>
  name.replaceAll('_', ' ').replaceAll(/(?<!\S)\S/g, (letter) => letter.toUpperCase())

/** An older version gave its own connectors numbers for names. */
export const isUnrecognizedEngine = (engine: string): boolean => /^fm_[0-9a-f]{10}$/.test(engine)

/**
 * Letters and digits of any script count, so "倉庫" keeps its key, while "google-drive" and "Google
 * Drive" share one.
 */
const nameKey = (text: string) => text.toLowerCase().replaceAll(/[^\p{L}\p{N}]/gu, '')

/** "Google Drive 2" tells nothing that "Google drive" does not. */
const saysTheSame = (text: string, other: string): boolean =>
  nameKey(text) === nameKey(other) || nameKey(text.replace(/\s*\d+$/, '')) === nameKey(other)

export function connectionInitials(title: string): string {
  // Blanks at either end would give empty words, which must go before the first two are taken.
  const letters = title
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map((word) => Array.from(word)[0] ?? '')
  return letters.join('').toUpperCase() || '?'
}

/** What is no date stays as it is. */
export function formatConnectionDate(time: string): string {
  // An unreadable time makes an invalid date and does not throw, hence the check for NaN.
  const date = new Date(time)
  return Number.isNaN(date.getTime())
    ? time
    : date.toLocaleDateString(displayLocale(), { year: 'numeric', month: 'short', day: 'numeric' })
}
