/** How the directory groups and finds services. */
import type { Translate } from '../../../../lib/i18n'
import type { ConnectorEntry } from '../../../api/connections/connectors'
import { compareNames } from '../../../lib/compare-names'
import { inWords } from '../../../lib/connection-identity'
import { matchesSearch } from '../../../lib/matches-search'
import { connectorAbout } from './connector-about'

type Texts = Translate<'library'>
type Entries = readonly ConnectorEntry[]

/**
 * Sets the order of the sections and also lists the codes that have a translated name. A code
 * added here needs a text under connectorPicker.category.
 */
const CONNECTOR_CATEGORY_ORDER = [
  'crm',
  'sales-engagement',
  'enrichment',
  'marketing',
  'analytics',
  'ads',
  'support',
  'customer-success',
  'revenue-intel',
  'communication',
  'productivity',
  'scheduling',
  'forms',
  'documents',
  'billing',
  'accounting',
  'hr',
  'files',
  'mobility',
  'logistics',
  'ai',
  'web-search',
  'maps',
  'public-data',
  'engineering',
  'observability',
  'database',
  'vector-db',
  'data',
  'cloud',
] as const

/**
 * Not part of the order above, so it sorts among the unknown codes, by name.
 */
const OTHER = 'other'

/**
 * An empty category counts as missing, too.
 */
export const categoryOf = ({ category }: ConnectorEntry): string => category || OTHER

export function categoryLabel(code: string, t: Texts): string {
  // Unlike a plain membership test, find returns the literal type, which the typed translation key
  // needs.
  const known = CONNECTOR_CATEGORY_ORDER.find((one) => one === code)
  if (known) return t(`connectorPicker.category.${known}`)
  // An unknown code names itself: 'own-things' becomes 'own things', then 'Own Things'.
  return code === OTHER ? t('connectorPicker.category.other') : inWords(code.replaceAll('-', ' '))
}

export const byLabel = (one: ConnectorEntry, other: ConnectorEntry): number =>
  compareNames(one.label || one.id, other.label || other.id)

/** Categories without a place in the order come last. */
function placeOf(code: string): number {
  // A missing code gives -1, which would sort before 'crm' at 0; the length, 30, puts it after
  // 'cloud' at 29.
  const place = CONNECTOR_CATEGORY_ORDER.findIndex((one) => one === code)
  return place < 0 ? CONNECTOR_CATEGORY_ORDER.length : place
}

export function groupConnectorsByCategory(
  entries: Entries,
): readonly (readonly [category: string, entries: Entries])[] {
  const groups = new Map<string, ConnectorEntry[]>()
  for (const entry of entries) {
    const category = categoryOf(entry)
    groups.set(category, [...(groups.get(category) ?? []), entry])
  }
  // Unknown codes share the same place, so their difference is 0 and the name decides: 'other'
  // comes before 'own-things'.
  return [...groups]
    .map(([category, group]) => [category, group.toSorted(byLabel)] as const)
    .toSorted(([one], [other]) => placeOf(one) - placeOf(other) || compareNames(one, other))
}

/** An empty query finds everything. */
export const findConnectors = (entries: Entries, query: string): Entries =>
  entries.filter((entry) => {
    const { label, description, category, aliases = [] } = entry
    // Holds both the translated purpose and the catalogue's description, so either finds the
    // service. Missing fields join as empty text.
    const said = [label, connectorAbout(entry), description, category, ...aliases]
    return matchesSearch(query, said.join(' '))
  })
