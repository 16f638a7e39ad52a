/** Which past comparisons are listed, and in what order. */
import { compareNames } from '../../lib/compare-names'
import { comparisonModelName, SIDE_LABELS, type Comparison } from '../../lib/comparisons/comparison'
import { matchesSearch } from '../../lib/matches-search'
import { timeOf } from '../../lib/relative-time'

export const ALL = 'all'
export type VerdictFilter = 'all' | 'none' | 'judged'
export type HistorySort = 'recent' | 'oldest' | 'prompt'

export interface HistoryChoices {
  readonly query: string
  readonly model: string
  readonly verdict: VerdictFilter
  readonly sort: HistorySort
}
export const NO_CHOICES: HistoryChoices = { query: '', model: ALL, verdict: 'all', sort: 'recent' }

export function filterComparisons(
  all: readonly Comparison[],
  { query, model, verdict, sort }: HistoryChoices,
  models: readonly { readonly id: string; readonly name: string }[],
): readonly Comparison[] {
  const fits = (one: Comparison): boolean => {
    // A side without a model becomes '', so it matches no chosen model and adds no word to the
    // search.
    const ids = SIDE_LABELS.map((side) => one.sides[side].model ?? '')
    if (model !== ALL && !ids.includes(model)) return false
    // Both halves are booleans. With 'judged', a comparison without a verdict gives false !== true
    // and is left out; with 'none', it gives false !== false and stays.
    if (verdict !== 'all' && (one.verdict !== null) !== (verdict === 'judged')) return false
    const names = ids.map((id) => comparisonModelName(models, id))
    // Ids and display names are both searched, so either way of writing a model finds it, as do
    // words from the title.
    return matchesSearch(query, [one.title, ...ids, ...names].join(' '))
  }
  // Sorting works in place, which is fine on the new array that filter returns. Sorting all
  // directly would reorder the caller's list.
  return all.filter(fits).sort((one, other) => {
    if (sort === 'prompt') return compareNames(one.title, other.title)
    // Positive when the other one is newer, which puts the newest first. The sign is turned for
    // 'oldest'.
    const later = timeOf(other.createdAt) - timeOf(one.createdAt)
    return sort === 'oldest' ? -later : later
  })
}
