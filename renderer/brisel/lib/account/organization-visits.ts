/** Where somebody works from one visit to the next: in which organisation they begin, and why it changed. */
import { asRecord } from '../../../../shared/json'
import type { QuorlOrg } from '../../../../shared/hosted/quorl-orgs'
import { readStored, readStoredJson, removeStored, writeStored } from '../../../lib/storage'

const lastKey = (subject: string): string => `vekko.lastOrg:${subject}`

/** Notes a company that somebody works in, or whatever they picked themselves. */
export const rememberLastOrganization = (subject: string, id: string): void =>
  void writeStored(lastKey(subject), id)
export const readLastOrganization = (subject: string): string | null => readStored(lastKey(subject))

// --- Where to begin ---------------------------------------------------------------------------

type Organizations = readonly QuorlOrg[]

/** The last one, else the first company. */
const pickLandingOrganization = (orgs: Organizations, lastId: string | null): QuorlOrg | null =>
  orgs.find(({ id }) => id === lastId) ?? orgs.find(({ isPersonal }) => !isPersonal) ?? null

/** Null for who is where they belong. */
export function landingTarget(
  orgs: Organizations,
  activeId: string | null,
  lastId: string | null,
): string | null {
  const active = orgs.find(({ id }) => id === activeId)
  if (active && !active.isPersonal) return null
  const picked = pickLandingOrganization(orgs, lastId)
  return picked && picked.id !== activeId ? picked.id : null
}

/** Whether this is the first try since the browser was opened. */
export function claimLandingAttempt(subject: string): boolean {
  const key = `vekko.orgLandingTried:${subject}`
  return readStored(key, 'sessionStorage') !== '1' && writeStored(key, '1', 'sessionStorage')
}

// --- Why it changed ---------------------------------------------------------------------------

export type SwitchCause = 'menu' | 'landing'

const intentKey = (subject: string): string => `vekko.orgSwitchIntent:${subject}`
/** A change that shows later than this was not the one that was meant. */
const INTENT_LIFE_MS = 120_000

/** Notes a change that begins here: the page that sees it arrive may be another one. */
export function recordOrgSwitchIntent(subject: string, to: string, cause: SwitchCause): () => void {
  const key = intentKey(subject)
  const intent = JSON.stringify({ id: String(Math.random()), to, cause, at: Date.now() })
  writeStored(key, intent)
  return () => {
    if (readStored(key) === intent) removeStored(key)
  }
}

const kindOf = (isPersonal: unknown) => (isPersonal ? 'personal' : 'company')

export interface OrganizationChange {
  readonly fromKind: 'personal' | 'company'
  readonly toKind: 'personal' | 'company'
  readonly cause: string
}

/** Null where somebody is seen for the first time, or where they were. */
export function detectOrganizationChange(
  subject: string,
  { id, isPersonal }: Pick<QuorlOrg, 'id' | 'isPersonal'>,
  now = Date.now(),
): OrganizationChange | null {
  const seenKey = `vekko.lastSeenOrg:${subject}`
  const stored = readStoredJson(seenKey)
  const seen = asRecord(stored)
  if (seen['id'] !== id || seen['personal'] !== isPersonal) {
    writeStored(seenKey, JSON.stringify({ id, personal: isPersonal }))
  }
  if (!seen['id'] || seen['id'] === id) return null
  const intent = readStoredJson(intentKey(subject))
  removeStored(intentKey(subject))
  const { to, cause, at } = asRecord(intent)
  const isMeant = to === id && now - Number(at) <= INTENT_LIFE_MS && typeof cause === 'string'
  return {
    fromKind: kindOf(seen['personal']),
    toKind: kindOf(isPersonal),
    cause: isMeant ? cause : 'outside_app',
  }
}
