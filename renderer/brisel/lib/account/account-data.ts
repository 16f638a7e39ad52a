/**
 * What the page keeps on this machine belongs to one account and one organisation. When either
 * changes, the new one must not see it.
 */
import type { RendererAccountSession } from '../../../../shared/ipc-records'
import {
  LAST_ACCOUNT_KEY,
  LAST_ORGANIZATION_KEY,
  noteOwner,
} from '../../../lib/organization/page-owners'
import { readStored, removeAllStored, writeStored } from '../../../lib/storage'

const OWNED_PREFIXES = [
  'vekko:conv-turns:',
  'vekko:conv-artifacts:',
  'vekko.composerDrafts',
  'vekko.settingsCache',
  'vekko.orgBrandingCache',
  'vekko:pinned-projects',
  'verdile-code:last-project',
  'verdile-code:last-folder',
  'verdile-code-terminal:',
] as const

/** What somebody has not saved yet stays theirs in every organisation, and goes with their account. */
const UNSAVED_PREFIXES = [
  'brisel.artifactDraft.',
  'brisel.unsavedDocEdits.',
  'brisel.pageEntries.',
] as const

type LegacyState = RendererAccountSession['legacyState']

const beginsWith = (prefixes: readonly string[]) => (key: string) =>
  prefixes.some((prefix) => key.startsWith(prefix))

function reconcile(key: string, id: string | null | undefined, state: LegacyState): boolean {
  const last = readStored(key)
  if (id) noteOwner(key, id)
  if (!id || last === id || (!last && state === 'undecided')) return false
  const isOthers = last !== null || state === 'purge'
  const isPurged = isOthers && removeAllStored(beginsWith(OWNED_PREFIXES))
  if (isOthers && key === LAST_ACCOUNT_KEY) removeAllStored(beginsWith(UNSAVED_PREFIXES))
  writeStored(key, id)
  return isPurged
}

/**
 * @param state what to do with data of a time before accounts were kept apart
 * @returns whether data of another account was removed
 */
export const reconcileAccountLocalData = (
  accountId: string | null | undefined,
  state: LegacyState,
): boolean => reconcile(LAST_ACCOUNT_KEY, accountId, state)

export const reconcileOrganizationLocalData = (
  organizationId: string | null | undefined,
  state: 'keep' | 'purge' = 'keep',
): boolean => reconcile(LAST_ORGANIZATION_KEY, organizationId, state)

/**
 * All tabs of a browser share one storage. When another one opens for somebody else, this one must
 * not write into theirs any more.
 */
export function watchLocalOwners(
  { account, organization }: { readonly account: string; readonly organization: string | null },
  onOther: () => void,
): void {
  const isOther = (key: string, owner: string | null): boolean => {
    const last = readStored(key)
    return last !== null && owner !== null && last !== owner
  }
  const look = () => {
    const isLeft =
      isOther(LAST_ACCOUNT_KEY, account) || isOther(LAST_ORGANIZATION_KEY, organization)
    if (isLeft) onOther()
  }
  window.addEventListener('storage', look)
  // A page that comes back from the browser's memory was told nothing meanwhile.
  window.addEventListener('pageshow', look)
}

/** What the desktop decided for an account. It speaks for the signed-in one alone. */
export function accountLegacyState(
  accountId: string,
  session: RendererAccountSession | null,
): LegacyState {
  if (!session) return 'keep'
  return session.accountId === accountId ? session.legacyState : 'undecided'
}

export function shouldReloadAfterAccountChange(
  previous: string | null,
  current: string | null,
  purgedLater = false,
): boolean {
  if (!current) return false
  return previous !== null && previous !== current ? true : purgedLater
}
