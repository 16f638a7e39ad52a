import { diagnostic } from '../../shared/diagnostics'
import type { AccountOwnership, AccountOwnershipDecision } from '../../shared/ipc-records'
import { asRecord } from '../../shared/json'
import { readActiveAccount } from '../home/account-data'
import { accountDataRoot, briselHome, carryTermsConsentToFreshRoot } from '../home/brisel-home'
import { holdsMadeWork } from '../home/made-work'
import {
  adoptDefaultRootAsIncumbent,
  needsOwnershipDecision,
  settleOwnership,
} from '../home/ownership'
import { ensureSidecarOnCurrentAccountRoot } from '../server/server-accounts'
import { accountLabelFromToken } from './jwt'
import { carryOrganization, getAccessToken } from './token-store'

/** The question whose the data is that lay here before accounts were kept apart, and its answer. */
export function pendingOwnership(): AccountOwnership {
  const session = readActiveAccount(briselHome())
  if (session.kind !== 'signed-in' || !needsOwnershipDecision(briselHome(), session)) {
    return { pending: false }
  }
  const accountLabel = accountLabelFromToken(getAccessToken() ?? '')
  const root = accountDataRoot()
  const newerWork = holdsMadeWork(root) ? root : null
  return { pending: true, accountId: session.accountId, accountLabel, newerWork }
}

/** Judged by the disk: the account can change between the question and its answer. */
export async function decideOwnership(decision: unknown): Promise<AccountOwnershipDecision> {
  const { accountId, keepExisting } = asRecord(decision)
  const home = briselHome()
  const pending = pendingOwnership()
  if (!pending.pending) return { ok: false, reason: 'not-pending' }
  if (accountId !== pending.accountId) return { ok: false, reason: 'account-changed' }
  if (keepExisting) {
    const formerRoot = accountDataRoot()
    const claim = adoptDefaultRootAsIncumbent(home, pending.accountId)
    if (claim.kind !== 'claimed' || claim.accountId !== pending.accountId) {
      diagnostic('main.app', 'WARNING', 'account_could_not_take_the_default_root')
      return { ok: false, reason: 'claim-failed' }
    }
    // Before the server moves: whoever switches next would take the data along.
    carryOrganization(formerRoot)
  } else await carryTermsConsentToFreshRoot(home)
  settleOwnership(home)
  await ensureSidecarOnCurrentAccountRoot()
  return { ok: true, keptExisting: Boolean(keepExisting) }
}
