/**
 * The organisation's branding, kept for its next window and asked for anew when the account or the
 * organisation changes. An answer that was asked for before such a change is never shown.
 */
import { STOCK_WORDMARK } from '../../../../shared/product-name'
import { brandProductName } from '../../../lib/product-name'
import { endAll } from '../../../lib/end-all'
import { createLatest } from '../../../lib/latest'
import { setOrgLook } from '../../../lib/look/look'
import {
  applyAppearanceEdit,
  parseOrgBranding,
  withDesktopBrandImages,
  withoutBrandImages,
  type OrgAppearance,
  type OrgBranding,
} from '../../../lib/look/org-branding'
import {
  keepDataUriIcons,
  orgIconsFromList,
  setOrgIconOverrides,
} from '../../../lib/look/org-icons'
import {
  dropBrandingCache,
  readBrandingCache,
  writeBrandingCache,
} from '../../../lib/organization/organization-caches'
import { onOrganizationChange } from '../../../lib/organization/organizationChanges'
import { createStore } from '../../../lib/store'
import {
  host,
  onVerdileCredentialChanged,
  verdileBrandImages,
  verdileOrgIconUris,
} from '../../../platform/host'
import { fetchHubOrgIcons, fetchOrgBranding } from '../../api/hub'
import { isOrgMode } from '../../lib/feature-flags'
import { readUserClaims } from '../../lib/account/user'

/** Null where nothing is known of any. */
export const orgBranding = createStore<OrgBranding | null>(null)
/** What somebody tries in the settings, before it is saved. */
let tried: OrgAppearance | null = null

function draw(): void {
  const branding = orgBranding.get()
  const name = brandProductName(STOCK_WORDMARK)
  setOrgLook(branding && applyAppearanceEdit(branding, tried, name))
}

/** Shows the whole window as members will see it. Null ends that. */
export function previewBranding(appearance: OrgAppearance | null): void {
  tried = appearance
  draw()
}

/** Begins with each question, and with each change. */
const begin = createLatest()

const isActive = (): boolean => host.isDesktop || isOrgMode()

/** The desktop gives the images as data, and takes the organisation's icon for its own. */
async function withImages(branding: OrgBranding): Promise<OrgBranding> {
  if (!host.isDesktop) return branding
  const { enabled, iconUrl, logoUrl, logoDarkUrl } = branding
  const images = await verdileBrandImages(enabled ? { iconUrl, logoUrl, logoDarkUrl } : null)
  return withDesktopBrandImages(branding, images)
}

async function refreshIcons(isLatest: () => boolean): Promise<void> {
  const answer = await fetchHubOrgIcons()
  if (!answer || answer['reachable'] === false) return
  const icons = orgIconsFromList(answer)
  const shown = host.isDesktop ? keepDataUriIcons(await verdileOrgIconUris(icons)) : icons
  if (isLatest()) setOrgIconOverrides(shown)
}

export async function refreshBranding({ orgChanged = false } = {}): Promise<void> {
  if (!isActive()) return
  const isLatest = begin()
  if (orgChanged) {
    orgBranding.set(null)
    dropBrandingCache()
    if (host.isDesktop) void verdileBrandImages(null)
  }
  void refreshIcons(isLatest)
  const answer = await fetchOrgBranding().catch(() => null)
  if (!answer || answer['reachable'] === false || !isLatest()) return
  const branding = parseOrgBranding(answer)
  writeBrandingCache(branding)
  const shown = await withImages(branding)
  if (isLatest()) orgBranding.set(shown)
}

/** Takes over the server's answer to a change that the person saved. */
export function applyBranding(answer: unknown): OrgBranding {
  begin()
  const branding = parseOrgBranding(answer)
  writeBrandingCache(branding)
  const shown = orgBranding.get()
  const next = host.isDesktop && shown ? { ...branding, ...imagesOf(shown) } : branding
  orgBranding.set(next)
  return next
}

const imagesOf = ({ iconUrl, logoUrl, logoDarkUrl }: OrgBranding) => ({
  iconUrl,
  logoUrl,
  logoDarkUrl,
})

/** Whose branding it is. */
async function accountBrandingKey(): Promise<string> {
  try {
    const user = readUserClaims(await host.getAccessToken())
    return user ? `${user.sub ?? ''}|${user.orgId ?? ''}` : 'signed-out'
  } catch {
    return 'unknown'
  }
}

/** What was there the last time, until the server answers, or for as long as it doesn't. */
async function showCached(): Promise<void> {
  const cached = readBrandingCache(parseOrgBranding)
  // Their images are files of the desktop's, which it gives out anew.
  const plain = host.isDesktop ? withoutBrandImages(cached) : cached
  orgBranding.set(plain)
  if (!host.isDesktop || !cached?.enabled) return
  const shown = await withImages(cached)
  if (orgBranding.get() === plain) orgBranding.set(shown)
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchBranding(): () => void {
  const endLook = orgBranding.subscribe(draw)
  if (isActive()) void showCached()
  let known: Promise<string> | string = accountBrandingKey()
  const endOrganizations = onOrganizationChange(() => void refreshBranding({ orgChanged: true }))
  const endSignIns = host.onVerdileAuthChanged(async () => {
    const before = await known
    const now = await accountBrandingKey()
    known = now
    if (now !== before) await refreshBranding({ orgChanged: true })
  })
  // The server asks in the account's name, and may have come to it after the question.
  const endCredentials = onVerdileCredentialChanged(() => void refreshBranding())
  void refreshBranding()
  return endAll([endLook, endOrganizations, endSignIns, endCredentials])
}
