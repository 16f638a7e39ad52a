import type { QuorlOrgList, QuorlOrgSwitch } from '../../shared/ipc-records'

/** Signing in to the hosted service. Until a session exists, every answer is that there is none. */
export type RefreshStatus =
  | 'ok'
  | 'invalid_grant'
  | 'transient'
  | 'handoff_pending'
  | 'no_refresh_token'
  | 'superseded'

export const refreshTokensOnly = async (): Promise<{ readonly status: RefreshStatus }> => ({
  status: 'no_refresh_token',
})

export const cancelScheduledRefresh = (): void => {}

export const listQuorlOrgs = async (): Promise<QuorlOrgList> => ({ orgs: [], activeOrgId: null })

export const switchQuorlOrg = async (_organizationId: string): Promise<QuorlOrgSwitch> => ({
  ok: false,
  activeOrgId: null,
  orgs: [],
  error: 'Sign in to change organization.',
})
