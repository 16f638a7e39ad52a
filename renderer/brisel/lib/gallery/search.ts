/** Finds examples as people look for them: by the beginnings of words. */
import type { GalleryEntry, GalleryManifest } from './manifest'

/**
 * Stands for no category in a place, and is also the key of the total in `counts`.
 */
export const ALL_CATEGORIES = 'all'

export interface GalleryPlace {
  readonly query: string
  readonly category: string
  readonly openId: string | null
}
export const FIRST_PLACE: GalleryPlace = { query: '', category: ALL_CATEGORIES, openId: null }

/** What else people call the results of a kind of work. */
const KEYWORDS: Readonly<Record<string, string>> = {
  slides: 'slides presentation deck powerpoint pptx',
  website: 'website page landing site web',
  apps: 'app tool tracker generator',
  spreadsheet: 'spreadsheet excel xlsx csv sheet table workbook',
  visualization: 'chart dashboard visualization diagram graph',
  'wide-research': 'research report brief email',
  games: 'game play',
}

/**
 * Taking letters apart from their accents lets the marks be removed: "Snäke game" gives "snake"
 * and "game". Texts and queries both pass through here, so they are folded alike.
 */
const wordsOf = (text: string): readonly string[] =>
  text
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? []

/** Whole sentences are one word in these scripts, or words grow together. */
const WITHOUT_BLANKS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

export const isSearching = (query: string): boolean => wordsOf(query).length > 0

export interface FoundExamples {
  /** In the order of their sections. */
  readonly entries: readonly GalleryEntry[]
  /**
   * Filled only while neither a category nor a search narrows the list.
   */
  readonly startHere: readonly GalleryEntry[]
  /** How many of each category fit the search, and of all. */
  readonly counts: ReadonlyMap<string, number>
}

export function filterGalleryEntries(
  manifest: GalleryManifest,
  { query, category }: Pick<GalleryPlace, 'query' | 'category'>,
): FoundExamples {
  const known = new Map(manifest.entries.map((entry) => [entry.id, entry]))
  const wanted = wordsOf(query)
  // Each word of the query must fit some word of the entry, in any order and across fields. No
  // words fit everything.
  const fits = ({ mode, ...entry }: GalleryEntry): boolean => {
    const { title, description, badge, needs } = entry
    const about = [title, description, badge, entry.category, needs, KEYWORDS[mode.id] ?? '']
    const words = wordsOf(about.join(' '))
    return wanted.every((start) =>
      words.some((word) =>
        WITHOUT_BLANKS.test(start) ? word.includes(start) : word.startsWith(start),
      ),
    )
  }
  // An id without an entry is skipped.
  const find = (ids: readonly string[]) => ids.flatMap((id) => known.get(id) ?? [])
  // Sections without a hit stay, so their count is 0 instead of missing.
  const sections = manifest.sections.map((section) => ({
    category: section.category,
    entries: find(section.ids).filter(fits),
  }))
  // An entry in two sections is the same object in both, so the Set keeps it once. The counts of
  // the categories can therefore add up to more than the total.
  const all = [...new Set(sections.flatMap(({ entries }) => entries))]
  const isAll = category === ALL_CATEGORIES
  return {
    entries: isAll ? all : (sections.find((one) => one.category === category)?.entries ?? []),
    startHere: isAll && wanted.length === 0 ? find(manifest.startHere) : [],
    counts: new Map([
      [ALL_CATEGORIES, all.length],
      ...sections.map((one) => [one.category, one.entries.length] as const),
    ]),
  }
}
