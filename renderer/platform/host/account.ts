/*
 * Gives the renderer one set of account operations, whether it runs in the desktop shell or as a
 * plain page. Each operation looks for its bridge member when it is called. Where the member is
 * missing, it answers with a refusal or an empty value, or turns to the `signIn` web module.
 * Answers from the bridge are narrowed before they are passed on in several places, because the
 * shell can be older than this page. Listing and switching organisations branch on `isWeb` first
 * and report desktop failures through `diagnostic` instead of throwing.
 */
import { textOrNull } from '../../../shared/json'
import { diagnostic } from '../../../shared/diagnostics'
import type {
  BrandImages,
  QuorlOrg,
  QuorlOrgSwitch,
  RendererAccountSession,
} from '../../../shared/ipc-records'
import { ask, bridge, desktopOnly, isDesktop, isWeb, listen, member, unsupported } from './bridge'
import { loadWebModule } from './web-modules'

const SCOPE = 'renderer.platform.host'

/** Whose browser storage this page may read. It changes only with a reload. */
export function accountSessionSync(): RendererAccountSession | null {
  // This is a plain value on the bridge, not a call, so it can be read before anything
  // asynchronous has run. It is typed as partial because a shell may leave fields out.
  const session: Partial<RendererAccountSession> | undefined = bridge.accountSession
  if (!isDesktop || typeof session !== 'object' || session === null) return null
  // Only the two known words pass; a missing or unfamiliar `legacyState` becomes 'keep', so
  // nothing is purged on a word this page does not know.
  const { legacyState } = session
  return {
    accountId: textOrNull(session.accountId),
    legacyState: legacyState === 'purge' || legacyState === 'undecided' ? legacyState : 'keep',
    organizationId: textOrNull(session.organizationId),
  }
}

/** Data on this machine that nobody is known to own, and the account that could claim it. */
export interface PendingOwnership {
  readonly accountId: string
  readonly accountLabel: string | null
  /** Where the account's own work of the meantime lies. It would stay there, out of sight. */
  readonly newerWork: string | null
}

async function accountOwnershipPending(): Promise<PendingOwnership | null> {
  // Without the member the whole chain, `catch` included, is skipped and gives undefined. That
  // case, a rejected call, an answer that is not pending and one without a text id all end as
  // null: nothing to ask the person.
  const answer = await member('accountOwnershipPending')?.().catch(() => null)
  if (!answer?.pending || typeof answer.accountId !== 'string') return null
  const { accountId, accountLabel, newerWork } = answer
  return {
    accountId,
    accountLabel: typeof accountLabel === 'string' ? accountLabel : null,
    newerWork: textOrNull(newerWork),
  }
}

interface OwnershipDecision {
  readonly ok: boolean
  readonly reason: string | null
}

async function decideAccountOwnership(
  accountId: string,
  keepExisting: boolean,
): Promise<OwnershipDecision> {
  // The reason tells the failures apart: 'unsupported' when the shell lacks the member,
  // 'unavailable' when the call threw, and otherwise the shell's own reason, or null if it gave no
  // text.
  const decide = member('decideAccountOwnership')
  if (!decide) return unsupported()
  try {
    const answer = await decide(accountId, keepExisting)
    return { ok: Boolean(answer.ok), reason: answer.ok ? null : textOrNull(answer.reason) }
  } catch {
    return { ok: false, reason: 'unavailable' }
  }
}

/**
 * Resolves to a refusal with `ok: false` and does not throw, so callers have to look at `ok`.
 */
const noSignIn = desktopOnly('Signing in this way is available in the desktop app.')

const finalize = ask('verdileFinalize', noSignIn)

/** Ends a sign-in. An older shell loses the flag, so a choice goes to a member of its own. */
async function verdileFinalize(
  organizationId?: string | null,
  chosenByUser?: boolean,
): ReturnType<typeof finalize> {
  // All three must hold: an id, a choice made by the person, and a shell with the member. A call
  // with (null, true) names no organisation and takes the ordinary way.
  const finalizeChosen = member('verdileFinalizeChosen')
  return organizationId && chosenByUser && finalizeChosen
    ? finalizeChosen(organizationId)
    : finalize(organizationId, chosenByUser)
}

export interface HostOrganizations {
  readonly orgs: readonly QuorlOrg[]
  readonly activeOrgId: string | null
  /** Only a hosted page tells it. */
  readonly reachable?: boolean
}

const NO_ORGANIZATIONS: HostOrganizations = { orgs: [], activeOrgId: null }

/**
 * Takes anything, also the undefined reason left when the web module did not load.
 */
const reportUnread = (error: unknown): void =>
  diagnostic(SCOPE, 'WARNING', 'host_could_not_read_the_verdile_organizations', error)

async function verdileListOrgs(): Promise<HostOrganizations> {
  if (isWeb) return listInPage()
  try {
    const answer = await member('verdileListOrgs')?.()
    // A shell without the member gives an empty list quietly; only a call that fails is reported.
    // Callers on the desktop cannot tell the two apart by the result.
    if (!answer) return NO_ORGANIZATIONS
    const { orgs, activeOrgId } = answer
    return { orgs: Array.isArray(orgs) ? orgs : [], activeOrgId: activeOrgId ?? null }
  } catch (error) {
    reportUnread(error)
    return NO_ORGANIZATIONS
  }
}

async function listInPage(): Promise<HostOrganizations> {
  // `reachable` separates two empty lists: true with no entries means the person has no
  // organisations, false means that the list could not be read.
  const answer = await (await loadWebModule('signIn'))?.listWebOrganizations()
  if (answer?.ok) return { orgs: answer.orgs, activeOrgId: answer.activeOrgId, reachable: true }
  reportUnread(answer?.reason)
  return { ...NO_ORGANIZATIONS, reachable: false }
}

/** `reloadRequired` also comes with a failure, when the page's old organisation is gone. */
export type OrganizationSwitch =
  | QuorlOrgSwitch
  | (HostOrganizations & {
      readonly ok: boolean
      readonly error?: string
      readonly reloadRequired?: boolean
      readonly clearTenantState?: boolean
    })

export async function verdileSwitchOrg(organizationId: string): Promise<OrganizationSwitch> {
  if (isWeb) return switchInPage(organizationId)
  const change = member('verdileSwitchOrg')
  // An older shell gets a message that names the remedy, while a call that fails gets the one that
  // suggests another try.
  if (!change) {
    const error = 'Changing organization needs a newer desktop app.'
    return { ok: false, ...NO_ORGANIZATIONS, error }
  }
  try {
    return await change(organizationId)
  } catch (error) {
    diagnostic(SCOPE, 'WARNING', 'host_could_not_change_the_verdile_organization', error)
    return { ok: false, ...NO_ORGANIZATIONS, error: SWITCH_FAILED }
  }
}

const SWITCH_FAILED = 'We could not change organization. Please try again.'

async function switchInPage(organizationId: string): Promise<OrganizationSwitch> {
  const answer = await (await loadWebModule('signIn'))?.switchWebOrganization(organizationId)
  // Read before `ok` is looked at, because a failed switch can also demand a reload. Without an
  // answer both flags are false.
  const reload = {
    reloadRequired: answer?.reloadRequired ?? false,
    clearTenantState: answer?.clearTenantState ?? false,
  }
  // `orgs` is empty here even on success, so it says nothing about which organisations there are.
  if (answer?.ok) return { ok: true, orgs: [], activeOrgId: answer.activeOrgId, ...reload }
  return { ok: false, ...NO_ORGANIZATIONS, error: answer?.reason ?? SWITCH_FAILED, ...reload }
}

async function verdileSetUserKey(key: string) {
  const answer = await member('verdileSetUserKey')?.(key)
  // `supported: false` means that no answer came at all. A key that was turned down gives
  // `supported: true` with `ok: false` and the reason.
  if (!answer) return { ok: false, supported: false }
  const reason = answer.ok ? undefined : answer.reason
  return { ok: Boolean(answer.ok), supported: true, reason }
}

async function logout(): Promise<void> {
  // The shell's member goes first; the web module is loaded only where there is none.
  const signOut = member('logout')
  await (signOut ? signOut() : (await loadWebModule('signIn'))?.logout())
}

export const account = {
  accountOwnershipPending,
  decideAccountOwnership,
  accountSessionSync,
  verdileLogin: ask('verdileLogin', noSignIn),
  verdileSignup: ask('verdileSignup', noSignIn),
  verdileRefresh: ask('verdileRefresh', noSignIn),
  verdileFinalize,
  // Asks for the very member that `verdileFinalize` needs to pass a choice on. Without it the
  // choice could get lost, so offer a pick only when this is true.
  canPickOrganization: (): boolean => member('verdileFinalizeChosen') !== undefined,
  verdileSetUserKey,
  verdileListOrgs,
  verdileSwitchOrg,
  // A missing member, an empty answer and an answer without a token all become null. A rejected
  // call still reaches the caller.
  verdileGetCachedToken: async (): Promise<string | null> =>
    (await member('verdileGetCachedToken')?.())?.access_token ?? null,
  onVerdileAuthChanged: listen('onVerdileAuthChanged'),
  getAccessToken: ask(
    'getAccessToken',
    async () => (await loadWebModule('signIn'))?.getAccessToken() ?? null,
  ),
  /** Why the sign-in with which a hosted page begins came to nothing. Null where none failed. */
  signInFailure: async (): Promise<string | null> =>
    (await loadWebModule('signIn'))?.signInFailure() ?? null,
  logout,
}

/** Tells when the local server took a new hosted credential, or lost it. */
export const onVerdileCredentialChanged = listen('onVerdileCredentialChanged')

/** The images of an organisation's branding as data addresses. */
export const verdileBrandImages = (images: BrandImages | null): Promise<BrandImages | null> =>
  askBrandImages(images).catch(() => null)
/**
 * Declared below its user, which works because `verdileBrandImages` reads it only when called,
 * after the module has loaded.
 */
const askBrandImages = ask('verdileBrandImages', () => null)

/** The icons of organisations by their id, as data addresses. */
export const verdileOrgIconUris = async (
  addresses: Readonly<Record<string, string>>,
): Promise<Readonly<Record<string, string>>> =>
  (await askOrgIcons(addresses).catch(() => null)) ?? {}
/**
 * No member gives an empty record, and a failed call is turned into one above, so callers can look
 * up an id without a null check.
 */
const askOrgIcons = ask('verdileOrgIconUris', () => ({}))
