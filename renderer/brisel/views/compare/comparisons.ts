/** The comparisons that people have made, as the server lists them. */
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { changerOf, createStore } from '../../../lib/store'
import { fetchComparisons } from '../../api/comparisons'
import { readComparison, type Comparison } from '../../lib/comparisons/comparison'

/**
 * State shared by the two loaders below. Each change names just the fields it means to alter.
 */
interface Listed {
  /** Null until they are known. */
  readonly items: readonly Comparison[] | null
  /** False where the server compares no models. */
  readonly isOffered: boolean
  readonly hasMore: boolean
  readonly isLoadingOlder: boolean
  readonly error: string
}

export const comparisons = createStore<Listed>({
  items: null,
  isOffered: true,
  hasMore: false,
  isLoadingOlder: false,
  error: '',
})

const change = changerOf(comparisons)

const t = sharedTranslator('artifacts')

/**
 * Loads the first page and replaces the list with it. An empty answer in place of a page marks the
 * feature as not offered. A failure sets the error alone, so a list that was already there stays
 * visible.
 */
export async function loadComparisons(): Promise<void> {
  try {
    const page = await fetchComparisons()
    change(
      page
        ? {
            items: page.comparisons.map(readComparison),
            hasMore: page.hasMore,
            isOffered: true,
            error: '',
          }
        : { isOffered: false },
    )
  } catch (error) {
    change({ error: messageOf(error, t('compare.loadFailed')) })
  }
}

export async function loadOlderComparisons(): Promise<void> {
  const { items, isLoadingOlder } = comparisons.get()
  // There is nothing to continue before the first page, and a second call during a running one
  // would ask for the same offset.
  if (!items || isLoadingOlder) return
  change({ isLoadingOlder: true })
  try {
    const page = await fetchComparisons({ offset: items.length })
    // Offsets shift when the list changes on the server. If 20 are loaded and one is then added in
    // front, offset 20 begins with the comparison already held as the last, and would list it
    // twice.
    const known = new Set(items.map(({ id }) => id))
    const older = (page?.comparisons ?? []).filter(({ id }) => !known.has(id)).map(readComparison)
    change({ items: [...items, ...older], hasMore: page?.hasMore ?? false, error: '' })
  } catch (error) {
    change({ error: messageOf(error, t('compare.loadOlderFailed')) })
  }
  // Reached after success and failure alike, because the catch above does not rethrow. Without it
  // the guard would refuse all later calls.
  change({ isLoadingOlder: false })
}
