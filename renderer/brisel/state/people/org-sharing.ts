/** What the organisation lets this person share, and with whom. */
import { useEffect } from 'react'
import { useStore } from '../../../lib/store'
import { sharingOrgName, type SharingCapabilities } from '../../lib/sharing/capabilities'
import { useActiveOrganization } from '../account/use-organizations'
import { useCurrentUser } from '../account/use-current-user'
import { loadOrgSharing, orgSharing } from '../data/org-sharing'
import { useOrgTeams, type LoadState, type TeamsState } from './teams'

export interface OrgSharingBundle {
  readonly status: LoadState
  readonly capabilities: SharingCapabilities
  readonly teams: TeamsState
  /** Null where people know it by no name. */
  readonly orgName: string | null
  readonly retry: () => void
}

/** Null while it is of no use, and where there is none that people know by a name. */
export function useSharingOrgName(active: boolean): string | null {
  const user = useCurrentUser(undefined, { active })
  const org = useActiveOrganization(user?.sub ?? null, active)
  return sharingOrgName(org, user)
}

export function useOrgSharing(enabled: boolean): OrgSharingBundle {
  const { status, capabilities } = useStore(orgSharing)
  useEffect(() => {
    if (enabled && orgSharing.get().status !== 'ready') void loadOrgSharing()
  }, [enabled])
  const isOn = enabled && status === 'ready' && capabilities.enabled
  return {
    status: !enabled ? 'idle' : status === 'failed' ? 'error' : status,
    capabilities,
    teams: useOrgTeams(isOn),
    orgName: useSharingOrgName(isOn),
    retry: () => void loadOrgSharing(),
  }
}
