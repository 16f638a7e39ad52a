/** What an organisation lets this person share of their skills. */
import { createStore } from '../../../lib/store'
import { fetchSkillSharingCapabilities } from '../../api/skills'
import { isOrgMode } from '../../lib/feature-flags'
import {
  DEFAULT_SHARING_CAPABILITIES,
  type SharingCapabilities,
} from '../../lib/sharing/capabilities'

interface SkillSharing {
  /** Nobody waits for it where there is no organisation. */
  readonly status: 'loading' | 'ready' | 'failed'
  readonly capabilities: SharingCapabilities
}

export const skillSharing = createStore<SkillSharing>({
  status: 'loading',
  capabilities: DEFAULT_SHARING_CAPABILITIES,
})

export async function loadSkillSharing(): Promise<void> {
  const { capabilities, status } = skillSharing.get()
  if (status === 'failed') skillSharing.set({ status: 'loading', capabilities })
  try {
    skillSharing.set({ status: 'ready', capabilities: await fetchSkillSharingCapabilities() })
  } catch {
    skillSharing.set({ status: isOrgMode() ? 'failed' : 'ready', capabilities })
  }
}
