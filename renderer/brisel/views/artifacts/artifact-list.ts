/** Which artifacts the library shows, and in which order. */
import { textOf } from '../../../../shared/json'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isHtmlArtifact, isLiveApp, isWidgetArtifact } from '../../lib/artifacts/artifact-kinds'
import { artifactFileName, artifactTitle } from '../../lib/artifacts/artifact-files'
import { compareNames } from '../../lib/compare-names'
import { foldForSearch } from '../../lib/matches-search'
import { artifactSection, type ArtifactSection } from '../../lib/sharing/sharing-texts'
import type { ShareAudience } from '../../lib/sharing/audience'
import type { Team } from '../../lib/sharing/directory'
import { shareAudienceOf } from '../../lib/sharing/share-audience'

/** An artifact with what the search, the filters and the order read of it. */
export interface ListedArtifact {
  readonly artifact: ArtifactRecord
  readonly title: string
  /** What is searched. */
  readonly words: string
  /**
   * In lower case: the kind if there is one, else the extension without its dot, else "file".
   */
  readonly type: string
  readonly status: 'shared' | 'not_shared'
  readonly access: ShareAudience
  /** "me", the id of somebody else, or "unknown". */
  readonly owner: string
  readonly section: ArtifactSection
  /**
   * The mtime, or 0 if there is none, which puts the artifact last under "recent" and first under
   * "oldest".
   */
  readonly time: number
}

/**
 * An ext of ".PDF" gives "pdf", the same filter value as ".pdf". An empty kind falls through to
 * the extension, as a missing one does.
 */
const typeOf = ({ kind, ext }: ArtifactRecord): string =>
  (kind || ext?.replace(/^\./, '') || 'file').toLowerCase()

function ownerOf({ capabilities = {} }: ArtifactRecord): string {
  // Every role but "reviewer", and a missing one too, counts as one's own.
  if (capabilities['role'] !== 'reviewer') return 'me'
  const isKnown = capabilities['ownerUnknown'] !== true
  // An owner marked as unknown stays "unknown" even if an id is present, and so does one whose id
  // gives no text.
  return (isKnown && textOf(capabilities['ownerUserId'])) || 'unknown'
}

/** Small apps of a conversation are no part of the library. */
export const listArtifacts = (
  artifacts: readonly ArtifactRecord[],
  isOrganization: boolean,
  teams: readonly Team[] = [],
): readonly ListedArtifact[] =>
  artifacts.flatMap((artifact) => {
    // The empty array makes flatMap drop the widget, so search, filters and counts do not meet it.
    if (isWidgetArtifact(artifact)) return []
    // The defaults keep the word "undefined" out of the searched text. The line breaks between the
    // parts keep a one-line query from matching across the end of a title and the start of a path.
    const { title = '', path = '', kind = '', publishedUrl, mtime = 0 } = artifact
    return {
      artifact,
      title: artifactTitle(artifact),
      words: foldForSearch(`${title}\n${path}\n${kind}`),
      type: typeOf(artifact),
      status: publishedUrl ? 'shared' : 'not_shared',
      access: shareAudienceOf(artifact, { isOrganization, teams }),
      owner: ownerOf(artifact),
      section: artifactSection(artifact),
      time: mtime,
    }
  })

/**
 * Stands for no restriction in each filter.
 */
export const ALL = 'all'
/**
 * These names are also fields of ListedArtifact, and valuesOf and findArtifacts read them as such.
 * A new filter needs a field of the same name.
 */
export const FILTERS = ['type', 'status', 'access', 'owner'] as const
export type FilterName = (typeof FILTERS)[number]
export type Filtering = Readonly<Record<FilterName, string>>
export const NO_FILTER: Filtering = { type: ALL, status: ALL, access: ALL, owner: ALL }

/** The values that occur, for a choice between them. */
export const valuesOf = (
  listed: readonly ListedArtifact[],
  filter: FilterName,
): ReadonlySet<string> => new Set(listed.map((one) => one[filter]))

export const findArtifacts = (
  listed: readonly ListedArtifact[],
  query: string,
  filtering: Filtering,
): readonly ListedArtifact[] => {
  // The query is folded in the same way as words, or the two could not be compared. A query that
  // folds to nothing matches everything, since each string includes the empty one.
  const wanted = foldForSearch(query)
  // Filters at ALL are left out. The others must all match exactly, together with the query.
  const active = FILTERS.filter((name) => filtering[name] !== ALL)
  return listed.filter(
    (one) => one.words.includes(wanted) && active.every((name) => one[name] === filtering[name]),
  )
}

/**
 * The toolbar offers the orders in this sequence.
 */
export const SORTS = ['published', 'recent', 'oldest', 'title', 'type'] as const
export type ArtifactSort = (typeof SORTS)[number]

type Compare = (one: ListedArtifact, other: ListedArtifact) => number

/**
 * Newest first: for times 3 and 1 the result is 1 - 3 = -2, so the one with 3 goes ahead.
 */
const byTime: Compare = (one, other) => other.time - one.time

/** Pages are known by their titles alone. */
const hasFileName = ({ artifact }: ListedArtifact): boolean =>
  !isHtmlArtifact(artifact) && !isLiveApp(artifact)

const ORDERS: Readonly<Record<ArtifactSort, Compare>> = {
  // A shared artifact against one that is not gives 0 - 1 = -1 and goes first. Two of the same
  // status give 0, and the time decides.
  published: (one, other) =>
    Number(other.status === 'shared') - Number(one.status === 'shared') || byTime(one, other),
  recent: byTime,
  oldest: (one, other) => byTime(other, one),
  // Equal titles are told apart by file name only if both have one that people know. Otherwise
  // they keep their order.
  title: (one, other) =>
    compareNames(one.title, other.title) ||
    (hasFileName(one) && hasFileName(other)
      ? compareNames(artifactFileName(one.artifact), artifactFileName(other.artifact))
      : 0),
  type: (one, other) => compareNames(one.type, other.type),
}

/**
 * toSorted returns a new array, which leaves the memoized list of the caller untouched. It is
 * stable, so ties keep the order they came in.
 */
export const sortArtifacts = (
  listed: readonly ListedArtifact[],
  sort: ArtifactSort,
): readonly ListedArtifact[] => listed.toSorted(ORDERS[sort])
