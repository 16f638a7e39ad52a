/** The hosted service's pages. One build setting, the address of its API, leads to all of them. */
import { BUILD_HOSTED_DOMAIN, BUILD_QUORL_API_URL } from '../../../shared/build-channel.gen'
import { hostedServiceUrl } from '../../../shared/hosted/hosted-services'
import { SHELL_DOWNLOAD_PAGE } from '../../../shared/updates/release-feed'

/**
 * An empty setting is passed over like a missing one. Slashes at the end are cut before the other
 * addresses are derived from this one.
 */
export const HOSTED_API_URL = (
  import.meta.env['VITE_QUORL_API_URL'] ||
  BUILD_QUORL_API_URL ||
  `https://api.${BUILD_HOSTED_DOMAIN}`
).replace(/\/+$/, '')

/**
 * Kept without the "/auth" path, because the registration address below appends its own.
 */
const IDENTITY_ROOT = hostedServiceUrl('auth', HOSTED_API_URL)
export const IDENTITY_BASE_URL = `${IDENTITY_ROOT}/auth`
export const WEB_APP_URL = hostedServiceUrl('brisel', HOSTED_API_URL)
/** @public for the artifact viewer, which shows published apps */
export const VIEWER_URL = hostedServiceUrl('view', HOSTED_API_URL)

export const CONSOLE_URL = hostedServiceUrl('console', HOSTED_API_URL)
/** @public for the settings */
export const CONSOLE_HOME_URL = `${CONSOLE_URL}/home`
export const API_KEYS_URL = `${CONSOLE_URL}/apiKeys`
/** @public for the settings */
export const WORKSPACES_URL = `${CONSOLE_URL}/settings/workspaces`
const ORGANIZATION_URL = `${CONSOLE_URL}/settings/organization`
export const ORGANIZATION_SETTINGS_URL = `${ORGANIZATION_URL}/general`
export const ORGANIZATION_MEMBERS_URL = `${ORGANIZATION_URL}/members`

/**
 * Must stay free of a query: the addresses below append theirs with "?". The one for a denied
 * budget uses "&", as it builds on an address that already has a query.
 */
export const BILLING_URL = `${ORGANIZATION_URL}/billing`
export const BILLING_EXHAUSTED_URL = `${BILLING_URL}?exhausted=1`
export const BILLING_AUTO_TOP_UP_URL = `${BILLING_URL}?autoTopUp=1`
export const UPGRADE_PLUS_URL = `${BILLING_URL}?upgrade=plus`
export const UPGRADE_PRO_URL = `${BILLING_URL}?upgrade=pro`
export const BUDGETS_URL = `${BILLING_URL}?tab=budgets`
export const BUDGET_DENIED_URL = `${BUDGETS_URL}&from=budget_denial`

export const DOCUMENTATION_URL = `https://docs.${BUILD_HOSTED_DOMAIN}/brisel`
export const SUPPORT_URL = `https://${BUILD_HOSTED_DOMAIN}/support`

/**
 * Adds to the query that is there and replaces a parameter of the same name. Null, undefined and
 * empty values are left out, so callers can pass optional ones unchecked. The address must be
 * absolute, or the URL constructor throws.
 */
function withParameters(
  url: string,
  parameters: Readonly<Record<string, string | null | undefined>>,
): string {
  const address = new URL(url)
  for (const [name, value] of Object.entries(parameters)) {
    if (value) address.searchParams.set(name, value)
  }
  return address.href
}

/** @param from tells the page which offer led there */
export const desktopDownloadLink = (from: string): string =>
  withParameters(SHELL_DOWNLOAD_PAGE, { os: 'auto', from })
export const DOWNLOAD_URL = desktopDownloadLink('brisel-welcome')

/** The console opens on what somebody saw here, though another account may be signed in there. */
export interface OrganizationContext {
  readonly organizationId?: string | null
  readonly subject?: string | null
}

/**
 * With neither an organisation nor a subject the address comes back exactly as given, without
 * being parsed.
 */
export const withOrganizationContext = (
  url: string,
  { organizationId, subject }: OrganizationContext = {},
): string =>
  organizationId || subject ? withParameters(url, { organization: organizationId, subject }) : url

/** Where the wish for a larger plan begins. */
export const START_SURFACES = [
  'allowance_card',
  'window_card',
  'model_card',
  'model_picker',
  'usage_bar',
  'usage_settings',
  'compare',
] as const

/**
 * Undefined for a surface not in the list, which leaves the parameter out of the link: 'usage_bar'
 * gives 'brisel_usage_bar', 'elsewhere' gives nothing.
 */
export const startSurfaceValue = (surface: unknown): string | undefined =>
  START_SURFACES.some((known) => known === surface) ? `brisel_${String(surface)}` : undefined

/**
 * Any tier other than 'pro' leads to the offer for plus, 'free' and unknown ones included. The
 * context and the surface are added to the query that already names the upgrade.
 */
export const upgradeUrl = (
  tier: unknown,
  context?: OrganizationContext,
  startSurface?: unknown,
): string =>
  withParameters(
    withOrganizationContext(tier === 'pro' ? UPGRADE_PRO_URL : UPGRADE_PLUS_URL, context),
    { start_surface: startSurfaceValue(startSurface) },
  )

/**
 * Only 'desktop' is passed on as the origin; any other value is dropped.
 */
export const welcomeUrl = (origin?: string): string =>
  withParameters(`${WEB_APP_URL}/`, { welcome: '1', from: origin === 'desktop' ? origin : null })

/**
 * The welcome address has a query of its own, so it is encoded whole. Otherwise its
 * "&from=desktop" would be read as a parameter of the registration page and be lost on the way
 * back.
 */
export const registrationUrl = (origin?: string): string => {
  const page = `${IDENTITY_ROOT}/auth/realms/tasmery/protocol/openid-connect/registrations`
  const client = 'client_id=public-client&response_type=code&scope=openid'
  return `${page}?${client}&redirect_uri=${encodeURIComponent(welcomeUrl(origin))}`
}
