import { useState } from 'react'
import { readStored, writeStored } from '../../../lib/storage'

const TABS_HIDDEN_KEY = 'brisel:doc-tabs-hidden:v1'

/** Whether the list of tabs is out of the way. One choice for all documents. */
export function useTabsHidden(): readonly [boolean, (isHidden: boolean) => void] {
  const [isHidden, setIsHidden] = useState(() => readStored(TABS_HIDDEN_KEY) === '1')
  const hide = (next: boolean) => {
    setIsHidden(next)
    writeStored(TABS_HIDDEN_KEY, next ? '1' : '0')
  }
  return [isHidden, hide]
}
