/** People and teams of an organisation, as the hosted service lists them. */
import { asText, isRecord, recordsOf, trimmedOrNull } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { matchesSearch } from '../matches-search'
import { saidOf } from '../records'

export interface Person {
  readonly id: string
  readonly name: string | null
  readonly email: string | null
}

export interface Team {
  readonly id: string
  readonly display_name: string
  /** Everyone belongs to it: what it shares, the whole organisation shares. */
  readonly is_default: boolean
}

/** An id is what the server compares: it stays as it came. */

export const readPeople = (value: unknown): readonly Person[] =>
  recordsOf(value).flatMap((entry) => {
    // An entry whose id comes out empty is left out: its empty list vanishes in flatMap, so
    // whoever gets a person can rely on an id.
    const id = asText(entry.id)
    // Small letters are for the address alone.
    const email = trimmedOrNull(entry.email)?.toLowerCase() ?? null
    return id ? [{ id, name: trimmedOrNull(entry.name), email }] : []
  })

export const readTeams = (value: unknown): readonly Team[] =>
  recordsOf(value).flatMap((entry) => {
    const id = asText(entry.id)
    const display_name = trimmedOrNull(entry.displayName) ?? saidOf('Unnamed team')
    return id ? [{ id, display_name, is_default: entry.isDefault === true }] : []
  })

// --- When the service does not answer ---------------------------------------------------------

/** Of several failures the first here is told. */
const HUB_FAILURES = ['verdile_throttled', 'verdile_unreachable', 'verdile_refused'] as const
export type HubFailure = (typeof HUB_FAILURES)[number]

/**
 * Never null: an error that is no record, or has a code that is not in the list, counts as
 * unreachable.
 */
export function hubFailure(error: unknown): HubFailure {
  const code = isRecord(error) ? error.code : null
  return HUB_FAILURES.find((known) => known === code) ?? 'verdile_unreachable'
}

/**
 * It walks the fixed list, not the argument, so the order of the failures passed in does not
 * matter: refused, null and throttled give throttled. An empty list, or one of nulls, gives null.
 */
export const worstHubFailure = (failures: readonly (HubFailure | null)[]): HubFailure | null =>
  HUB_FAILURES.find((known) => failures.includes(known)) ?? null

export const hubFailureText = (
  failure: HubFailure | null,
  texts: { readonly unreachable: string; readonly refused: string; readonly throttled?: string },
): string => {
  // No failure at all reads like an unreachable service. The shared text for throttling is looked
  // up when the caller brings none of its own.
  if (failure === 'verdile_refused') return texts.refused
  if (failure !== 'verdile_throttled') return texts.unreachable
  return texts.throttled ?? sharedTranslator('projects')('messages.orgSharing.verdileThrottled')
}

/**
 * Null counts as retryable too: a refusal is the one answer that trying again is not offered for.
 */
export const isRetryableHubFailure = (failure: HubFailure | null): boolean =>
  failure !== 'verdile_refused'

// --- Teams that everyone belongs to -----------------------------------------------------------

export const nonDefaultTeams = (teams: readonly Team[]): readonly Team[] =>
  teams.filter(({ is_default }) => !is_default)

/**
 * Takes the teams first, so that the result can be handed to `some` as it is. An id that the list
 * does not have is not a default one: with no teams loaded, nothing is.
 */
const isDefaultIn = (teams: readonly Team[]) => (id: string) =>
  teams.some((team) => team.is_default && team.id === id)

export const includesDefaultTeam = (ids: readonly string[], teams: readonly Team[]): boolean =>
  ids.some(isDefaultIn(teams))

export const withoutDefaultTeams = (
  ids: readonly string[],
  teams: readonly Team[],
): readonly string[] => {
  // Ids that the directory does not know stay in, as do order and duplicates.
  const isDefault = isDefaultIn(teams)
  return ids.filter((id) => !isDefault(id))
}

// --- Search -----------------------------------------------------------------------------------

/**
 * Those that are picked stay in sight.
 * @planned
 */
export const filterTeams = (
  teams: readonly Team[],
  query: string,
  selectedIds: readonly string[] = [],
): readonly Team[] =>
  teams.filter(
    ({ id, display_name }) => selectedIds.includes(id) || matchesSearch(query, display_name),
  )

export const filterPeople = (people: readonly Person[], query: string): readonly Person[] =>
  people.filter(({ name, email }) => matchesSearch(query, name, email))

/**
 * Array.from goes by code points, so a letter outside the basic plane is not cut in half as
 * `slice` on the string would do.
 */
const firstLetters = (text: string, count = 1): string => Array.from(text).slice(0, count).join('')

export function initialsOf({ name, email }: Partial<Omit<Person, 'id'>>): string {
  const words = name?.split(/\s+/).filter((word) => word !== '') ?? []
  // With a single word both are the same word, which is why the count of words decides below:
  // 'river stone hill' gives RH, 'quill' gives QU.
  const [first = '', last = ''] = [words[0], words.at(-1)]
  // A blank name leaves no words and so no letters; then the first letter of the address stands
  // in, and a question mark if that is missing too.
  const letters =
    words.length > 1
      ? firstLetters(first) + firstLetters(last)
      : firstLetters(first, 2) || firstLetters(email?.trim() ?? '')
  return letters.toUpperCase() || '?'
}
