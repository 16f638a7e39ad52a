import { diagnostic } from '../../shared/diagnostics'
import type { RendererAccountSession } from '../../shared/ipc-records'
import { accountDataRoot, briselHome } from '../home/brisel-home'
import { readActiveOrg } from '../home/org-stores'
import { rendererAccountSession } from '../home/ownership'

/** Whose page this is. Read at each load, before the page's first script, so it must not fail. */
export function accountSession(): RendererAccountSession {
  try {
    const session = rendererAccountSession(briselHome())
    return { ...session, organizationId: readActiveOrg(accountDataRoot()) }
  } catch (error) {
    const event = 'account_could_not_resolve_the_signed_in_account'
    diagnostic('main.app', 'WARNING', event, error)
    return { accountId: null, legacyState: 'keep', organizationId: null }
  }
}
