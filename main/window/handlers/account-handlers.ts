import { diagnostic } from '../../../shared/diagnostics'
import { IPC } from '../../../shared/ipc-channels'
import type { RendererAccountSession } from '../../../shared/ipc-records'
import { accountDataRoot, briselHome } from '../../account/brisel-home'
import { readActiveOrg } from '../../account/org-stores'
import { rendererAccountSession } from '../../account/ownership'
import { listQuorlOrgs, switchQuorlOrg } from '../../account/quorl-auth'
import { getAccessToken } from '../../account/token-store'
import { answer } from '../ipc'

const NO_SIGN_IN = {
  ok: false,
  reason: 'Signing in is not available in this version. Use a provider key of your own.',
} as const

/** Whose page this is. Read at each load, before the page's first script, so it must not fail. */
export function accountSession(): RendererAccountSession {
  try {
    const session = rendererAccountSession(briselHome())
    return { ...session, organizationId: readActiveOrg(accountDataRoot()) }
  } catch (error) {
    diagnostic('main.app', 'WARNING', 'account_could_not_resolve_the_signed_in_account', error)
    return { accountId: null, legacyState: 'keep', organizationId: null }
  }
}

/** The page's questions about the hosted account, as they are answered where there is none. */
export function registerAccountHandlers(): void {
  answer(IPC.VERDILE_LOGIN, () => NO_SIGN_IN)
  answer(IPC.VERDILE_SIGNUP, () => NO_SIGN_IN)
  answer(IPC.VERDILE_REFRESH, () => ({
    ok: false,
    reason: 'Token refresh failed (no_refresh_token).',
  }))
  answer(IPC.VERDILE_FINALIZE, () => ({ ok: false, reason: 'No cached Verdile access token.' }))
  answer(IPC.VERDILE_GET_CACHED_TOKEN, () => ({ access_token: getAccessToken() }))
  answer(IPC.VERDILE_SET_USER_KEY, () => NO_SIGN_IN)
  answer(IPC.VERDILE_LIST_ORGS, listQuorlOrgs)
  answer(IPC.VERDILE_SWITCH_ORG, switchQuorlOrg)
  answer(IPC.VERDILE_BRAND_IMAGES, () => null)
  answer(IPC.VERDILE_ORG_ICON_URIS, () => ({}))
  answer(IPC.AUTH_GET_ACCESS_TOKEN, getAccessToken)
  answer(IPC.AUTH_LOGOUT, () => {
    throw new Error('There is no account to sign out of.')
  })
  answer(IPC.ACCOUNT_OWNERSHIP_PENDING, () => ({ pending: false }))
  answer(IPC.ACCOUNT_OWNERSHIP_DECIDE, () => ({ ok: false, reason: 'not-pending' }))
}
