import { useStore } from '../../../lib/store'
import { isOrgMode } from '../../lib/feature-flags'
import { useCapabilities, useSession } from './session'

/** Whether there is a text that the person may change. */
export function useCanEditLive(): boolean {
  const { source } = useStore(useSession().workspace.state)
  const { canEdit } = useCapabilities()
  return source !== null && !source.binary && canEdit !== false
}

/** Who looked at it is for those who share it. A website counts its own visits. */
export function useHasStats(): boolean {
  const { publishedUrl, accessMode } = useStore(useSession().publication.state)
  const { canEdit = !isOrgMode() } = useCapabilities()
  return publishedUrl !== '' && accessMode !== 'website' && canEdit
}
