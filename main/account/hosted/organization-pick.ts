/*
 * Keeps the organisation a person picked by hand, per subject, in the state file at
 * briselStatePath(). Reading treats a missing or unreadable file as no pick. Writing turns a
 * failure into a warning, so an organisation switch that calls it does not fail over a preference.
 */
import { readFileSync } from 'node:fs'
import { diagnostic } from '../../../shared/diagnostics'
import { parseJson } from '../../../shared/json'
import { readOrgPreference, writeOrgPreference } from '../../../shared/hosted/quorl-orgs'
import { updateRecordAtomic } from '../../../node/write-file-atomic'
import { briselStatePath, ensureAccountDataRoot } from '../../home/brisel-home'

/** The organisation that the person picked earlier; null when they never did, or nobody can tell. */
export function storedPick(subject: string): string | null {
  try {
    const state = parseJson(readFileSync(briselStatePath(), 'utf8'))
    const pick = readOrgPreference(state, subject)
    // A preference without chosenByUser gives null even though it holds an orgId.
    return pick?.chosenByUser ? pick.orgId : null
  } catch {
    return null
  }
}

export async function storePick(subject: string, orgId: string): Promise<void> {
  try {
    ensureAccountDataRoot()
    await updateRecordAtomic(briselStatePath(), (state) =>
      writeOrgPreference(state, subject, { orgId, chosenByUser: true }),
    )
  } catch (error) {
    const event = 'quorl_auth_failed_to_store_the_organization_pick'
    diagnostic('main.quorl-auth', 'WARNING', event, error)
  }
}
