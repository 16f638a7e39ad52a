/*
 * Connects the search palette to the store that opens it and to the functions that find and open
 * results.
 */
import { useStore } from '../../../lib/store'
import { SearchPalette } from '../../components/shell/SearchPalette'
import { searchOpen } from '../../state/store/frame'
import { namedResults, openSearchResult, recentResults, search } from '../search'

/** Finds whatever the app holds, and leads there. */
export function Search() {
  // Recent results are gathered only while the palette is open; closed, it gets an empty list.
  const open = useStore(searchOpen)
  return (
    <SearchPalette
      open={open}
      onClose={() => searchOpen.set(false)}
      findNamed={namedResults}
      onSearch={search}
      onSelect={openSearchResult}
      recents={open ? recentResults() : []}
    />
  )
}
