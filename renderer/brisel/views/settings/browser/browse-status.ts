import { useEffect } from 'react'
import { useStore } from '../../../../lib/store'
import { askBrowseStatus, browseStatus } from '../../../state/browser/offer'

/** Whether there is a browser for this person, as it stands when they come to look. */
export function useBrowseStatus() {
  useEffect(() => void askBrowseStatus(), [])
  return useStore(browseStatus)
}
