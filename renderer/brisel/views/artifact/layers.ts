import { useStore } from '../../../lib/store'
import { useCapabilities, useSession } from './session'

/** Whether there is a text that the person may change. */
export function useCanEditLive(): boolean {
  const { source } = useStore(useSession().workspace.state)
  const { canEdit } = useCapabilities()
  return source !== null && !source.binary && canEdit !== false
}
