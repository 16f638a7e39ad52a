import { useEffect } from 'react'
import { useStore } from '../../../lib/store'
import { fetchVerdileTeams } from '../../api/hub'
import type { HubFailure, Team } from '../../lib/sharing/directory'
import { createTenantStore, tenantGeneration } from './tenant'

export type LoadState = 'idle' | 'loading' | 'ready' | 'error'

export interface TeamsState {
  readonly status: LoadState
  readonly reachable: boolean
  readonly failure: HubFailure | null
  readonly teams: readonly Team[]
}

export const NO_TEAMS: TeamsState = { status: 'idle', reachable: true, failure: null, teams: [] }
const orgTeams = createTenantStore(NO_TEAMS)

/** One request for all screens. Only an answer is kept, never that there was none. */
async function load(): Promise<void> {
  const { status, reachable } = orgTeams.get()
  if (status === 'loading' || (status === 'ready' && reachable)) return
  const asked = tenantGeneration()
  orgTeams.set({ ...orgTeams.get(), status: status === 'ready' ? status : 'loading' })
  const answer = await fetchVerdileTeams()
  if (asked === tenantGeneration()) orgTeams.set({ status: 'ready', ...answer })
}

/** As far as a screen has asked for them. */
export const knownTeams = (): readonly Team[] => orgTeams.get().teams

/** The teams of the organisation. */
export function useOrgTeams(enabled: boolean): TeamsState {
  useEffect(() => {
    if (enabled) void load()
  }, [enabled])
  const known = useStore(orgTeams)
  return enabled ? known : NO_TEAMS
}
