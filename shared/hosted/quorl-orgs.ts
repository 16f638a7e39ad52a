import { englishApp } from '../i18n/english'
import type { Translate } from '../i18n/translate'
import type { QuorlOrg } from '../ipc-records'
import { asRecord, isRecord, type JsonRecord } from '../json'

export type { QuorlOrg } from '../ipc-records'

export const BRAND_ICON_ATTRIBUTE = 'brand_icon_url'

/** Also stored as account data, so it stays English there and is translated only for display. */
export const PERSONAL_ORG_LABEL = 'Personal'

const AUTH_PERSONAL_ORG_DISPLAY_NAME = 'Personal Organization'
const GENERATED_NAME_END = "'s organization"
const ID_NAME =
  /^(?:staff-org-|personal_)[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i

export function brandIconFromAttributes(attributes: unknown): string | undefined {
  if (typeof attributes !== 'object' || attributes === null || Array.isArray(attributes)) {
    return undefined
  }
  const value: unknown = Object.entries(attributes).find(
    ([key]) => key === BRAND_ICON_ATTRIBUTE,
  )?.[1]
  const first: unknown = Array.isArray(value) ? value[0] : value
  return (typeof first === 'string' && first.trim()) || undefined
}

export const personalOrgName = (userId: string): string => `personal_${userId}`

/** Whether a name is an id that nobody should have to read. */
export const isIdOrganizationName = (value: unknown): boolean =>
  typeof value === 'string' && ID_NAME.test(value)

/** An organisation as the identity server tells it, from a token or from the listing. */
export interface QuorlOrgSource {
  readonly id: string
  readonly slug?: string
  readonly name?: string
  readonly iconUrl?: string
}

export function toQuorlOrg(source: QuorlOrgSource, userId: string): QuorlOrg {
  const name = source.slug || source.name || source.id
  return {
    id: source.id,
    name,
    displayName: source.name || name,
    isPersonal: name === personalOrgName(userId),
    ...(source.iconUrl && { iconUrl: source.iconUrl }),
  }
}

/** Companies first, so that the first one is a default that stays the same at each sign-in. */
export const rankQuorlOrgs = (orgs: readonly QuorlOrg[]): readonly QuorlOrg[] => [
  ...orgs.filter((org) => !org.isPersonal),
  ...orgs.filter((org) => org.isPersonal),
]

/** The wanted one, while the person still belongs to it; else the first, companies before personal. */
export const chooseQuorlOrg = (
  orgs: readonly QuorlOrg[],
  preferredOrgId: string | null,
): QuorlOrg | null => orgs.find(({ id }) => id === preferredOrgId) ?? rankQuorlOrgs(orgs)[0] ?? null

export const needsOrgPick = (orgs: readonly QuorlOrg[]): boolean =>
  orgs.filter((org) => !org.isPersonal).length > 1

/** Whether nobody chose the name of this personal organisation. */
export function isGeneratedPersonalOrgName(org: Pick<QuorlOrg, 'name' | 'displayName'>): boolean {
  const shown = org.displayName.trim()
  const generated = ['', org.name, PERSONAL_ORG_LABEL, AUTH_PERSONAL_ORG_DISPLAY_NAME]
  return generated.includes(shown) || shown.endsWith(GENERATED_NAME_END)
}

/** What to print for an organisation, wherever its data came from. */
export function organizationLabel(
  org: QuorlOrg | null | undefined,
  t: Translate<'app'> = englishApp,
): string | null {
  if (!org) return null
  if (org.isPersonal && isGeneratedPersonalOrgName(org)) return t('orgs.personal')
  return org.displayName || org.name || null
}

/** The same for an organisation's name as account data keeps it. */
export function orgDisplayName(
  name: string | null | undefined,
  t: Translate<'app'> = englishApp,
): string | null {
  return name === PERSONAL_ORG_LABEL ? t('orgs.personal') : name || null
}

// --- What a person picked ---------------------------------------------------------------------

const PREFERENCE_KEY = 'quorlOrganization'

export interface OrgPreference {
  readonly orgId: string
  readonly chosenByUser: boolean
}

const preferencesIn = (state: unknown): JsonRecord => {
  const preferences = isRecord(state) ? state['preferences'] : null
  return asRecord(preferences)
}

/** Only of this account: the next one on the machine does not inherit it. */
export function readOrgPreference(state: unknown, subject: string): OrgPreference | null {
  const entry = preferencesIn(state)[PREFERENCE_KEY]
  if (!isRecord(entry) || entry['sub'] !== subject) return null
  const { orgId, chosenByUser } = entry
  // Without the flag it is from a time when only people wrote it.
  return typeof orgId === 'string' && orgId ? { orgId, chosenByUser: chosenByUser !== false } : null
}

export const writeOrgPreference = (
  state: unknown,
  subject: string,
  { orgId, chosenByUser }: OrgPreference,
): JsonRecord => ({
  ...asRecord(state),
  preferences: { ...preferencesIn(state), [PREFERENCE_KEY]: { sub: subject, orgId, chosenByUser } },
})
