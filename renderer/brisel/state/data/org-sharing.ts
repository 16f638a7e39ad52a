/** What an organisation lets this person share. */
import { createStore } from '../../../lib/store'
import { fetchSkillSharingCapabilities } from '../../api/skills'
import { isOrgMode } from '../../lib/feature-flags'
import {
  DEFAULT_SHARING_CAPABILITIES,
  type SharingCapabilities,
} from '../../lib/sharing/capabilities'

interface OrgSharing {
  /** Nobody waits for it where there is no organisation. */
  readonly status: 'loading' | 'ready' | 'failed'
  readonly capabilities: SharingCapabilities
}

export const orgSharing = createStore<OrgSharing>({
  status: 'loading',
  capabilities: DEFAULT_SHARING_CAPABILITIES,
})

export async function loadOrgSharing(): Promise<void> {
  const { capabilities, status } = orgSharing.get()
  if (status === 'failed') orgSharing.set({ status: 'loading', capabilities })
  try {
    orgSharing.set({ status: 'ready', capabilities: await fetchSkillSharingCapabilities() })
  } catch {
    orgSharing.set({ status: isOrgMode() ? 'failed' : 'ready', capabilities })
  }
}
