/** The organisations of the signed-in person, and the way from one to another. */
import { useEffect } from 'react'
import type { QuorlOrg } from '../../../../shared/hosted/quorl-orgs'
import { notifyOrganizationChange } from '../../../lib/organization/organizationChanges'
import { requestOrganizationReload } from '../../../lib/organization/organizationTransition'
import { createStore, useStore } from '../../../lib/store'
import { clearTenantState } from '../../../lib/organization/tenant-state'
import { host, type OrganizationSwitch } from '../../../platform/host'
import { reconcileOrganizationLocalData } from '../../lib/account/account-data'

const RETRY_DELAYS_MS = [2000, 8000, 30_000]

interface List {
  readonly orgs: readonly QuorlOrg[]
  readonly activeOrgId: string | null
  /** Whose list it is. */
  readonly subject: string | null
}
const EMPTY: List = { orgs: [], activeOrgId: null, subject: null }
const list = createStore(EMPTY)
const isSwitching = createStore(false)

/** Grows with each person: answers for the last one then count for nothing. */
let generation = 0

/** False when the list could not be read. */
async function refresh(subject: string | null): Promise<boolean> {
  const asked = generation
  const keep = (next: List) => {
    if (asked === generation) list.set(next)
  }
  const answer = subject ? await host.verdileListOrgs().catch(() => null) : { ...EMPTY }
  const isRead = answer !== null && !('reachable' in answer && answer.reachable === false)
  keep(isRead ? { orgs: answer.orgs, activeOrgId: answer.activeOrgId, subject } : EMPTY)
  return isRead
}

function follow(subject: string | null): () => void {
  generation += 1
  isSwitching.set(false)
  const asked = generation
  let timer: ReturnType<typeof setTimeout> | undefined
  const attempt = async (run: number) => {
    const isRead = await refresh(subject)
    const delay = RETRY_DELAYS_MS[run]
    if (isRead || delay === undefined || asked !== generation) return
    timer = setTimeout(() => void attempt(run + 1), delay)
  }
  void attempt(0)
  return () => {
    generation += 1
    clearTimeout(timer)
  }
}

/** `reloadQueued` is false when a hosted page has to stay though it should load anew. */
export type SwitchOutcome = OrganizationSwitch & { readonly reloadQueued?: boolean }

/** The page of the old organisation goes, and with it all that it kept for that one. */
function leave(
  subject: string | null,
  to: string,
  answer: OrganizationSwitch,
): Pick<SwitchOutcome, 'reloadQueued'> {
  const isCleared = answer.clearTenantState !== false
  if (host.isWeb) {
    return { reloadQueued: requestOrganizationReload({ clearTenantState: isCleared }) }
  }
  if (isCleared) {
    reconcileOrganizationLocalData(answer.activeOrgId ?? to, 'purge')
    clearTenantState()
  }
  window.location.reload()
  notifyOrganizationChange(subject)
  return {}
}

export async function switchOrganization(
  subject: string | null,
  to: string,
): Promise<SwitchOutcome> {
  const asked = generation
  isSwitching.set(true)
  try {
    const answer = await host.verdileSwitchOrg(to)
    if (answer.reloadRequired) return { ...answer, ...leave(subject, to, answer) }
    if (!answer.ok) return answer
    notifyOrganizationChange(subject)
    if (asked === generation) {
      const { orgs, activeOrgId } = list.get()
      list.set({
        orgs: answer.orgs.length > 0 ? answer.orgs : orgs,
        activeOrgId: answer.activeOrgId ?? activeOrgId,
        subject,
      })
    }
    return answer
  } finally {
    if (asked === generation) isSwitching.set(false)
  }
}

/** Reads them again: a sign-in can end in another organisation than it began in. */
export const refreshOrganizations = (): Promise<boolean> => refresh(list.get().subject)

/** For those who only name it. Null while it is not known, or not wanted. */
export function useActiveOrganization(subject: string | null, wanted: boolean): QuorlOrg | null {
  const { orgs, activeOrgId, subject: owner } = useStore(list)
  const isKnown = owner === subject
  useEffect(() => {
    if (wanted && subject && !isKnown) void refresh(subject)
  }, [wanted, subject, isKnown])
  return (wanted && isKnown && orgs.find(({ id }) => id === activeOrgId)) || null
}

/** @param subject the signed-in person */
export function useOrganizations(subject: string | null) {
  useEffect(() => follow(subject), [subject])
  const stored = useStore(list)
  const { orgs, activeOrgId } = stored.subject === subject ? stored : EMPTY
  return {
    orgs,
    activeOrgId,
    activeOrg: orgs.find(({ id }) => id === activeOrgId) ?? null,
    switching: useStore(isSwitching),
    switchOrg: (to: string) => switchOrganization(subject, to),
    refresh: () => refresh(subject),
  }
}
