import { useState } from 'react'
import { readStored, writeStored } from '../../../lib/storage'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'

export type CollectionView = 'grid' | 'list'

interface RememberedView {
  /** The one to show: small windows have room for one alone. */
  readonly effectiveView: CollectionView
  readonly setView: (view: CollectionView) => void
}

/** Cards or rows, as the person last chose for this collection. */
export function useCollectionView(
  storageKey: string,
  defaultView: CollectionView = 'grid',
): RememberedView {
  const [view, setView] = useState(() => {
    const stored = readStored(storageKey)
    return stored === 'grid' || stored === 'list' ? stored : defaultView
  })
  const { isMobile } = useViewportBreakpoints()
  return {
    effectiveView: isMobile ? defaultView : view,
    setView: (next) => {
      setView(next)
      writeStored(storageKey, next)
    },
  }
}
