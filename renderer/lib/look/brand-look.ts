/**
 * One look out of four: that of the deployment, of the organisation, of the person, and the stock
 * one. What the organisation locks beats the person's choice; what it only proposes does not.
 */
import type { CustomTheme, Theme } from './custom-theme'
import {
  STOCK_GREETING,
  orgLogoFor,
  orgStyleChoice,
  type OrgBranding,
  type StyleChoice,
} from './org-branding'

export type LookSource = 'deployment' | 'org' | 'member' | 'stock'

export interface DeploymentLook {
  readonly productName: string | null
  readonly skinLocked: boolean
  /** The first of the app's skins. */
  readonly defaultSkin: string
  /** A skin of the deployment's own. */
  readonly skin: string | null
  readonly theme: Theme | null
  readonly logoUrl: string | null
  readonly iconUrl: string | null
}

export interface MemberLook {
  readonly skin: string
  /**
   * While this is false, `skin` still holds a value, but one that gives way to a proposal of the
   * organisation.
   */
  readonly skinChosen: boolean
  readonly customTheme: CustomTheme
  readonly theme: Theme
  readonly themeChosen: boolean
  readonly greeting: string | null
  readonly navLogo: string | null
  readonly favicon: string | null
  readonly navTitle: string | null
  readonly navTitleColor: string | null
}

export interface LookInputs {
  readonly deployment: DeploymentLook
  readonly org: OrgBranding | null
  readonly member: MemberLook
  readonly knownSkins: readonly string[]
  /** On the hosted page people brand nothing by themselves. */
  readonly hostedVerdile?: boolean
}

interface Sourced<Value> {
  readonly value: Value
  readonly source: LookSource
}

/** Who wins for one item. Null is no value. */
export function resolveBrandValue<Value>(
  org: Value | null,
  isLocked: boolean,
  member: Value | null,
  stock: Value,
): Sourced<Value> & { readonly locked: boolean } {
  // With `Hi` from the organisation and `Yo` from the person, the result is `Yo` when unlocked and
  // `Hi` when locked. A lock without a value holds nothing: null falls through to the person's
  // value, then to the stock one.
  if (org !== null && (isLocked || member === null)) {
    return { value: org, source: 'org', locked: isLocked }
  }
  if (member !== null) return { value: member, source: 'member', locked: false }
  return { value: stock, source: 'stock', locked: false }
}

export interface BrandLook {
  readonly navTitle: string | null
  readonly navTitleSource: LookSource
  /** The organisation wants no title at all. */
  readonly navTitleHidden: boolean
  readonly navTitleColor: string | null
  readonly skin: string
  readonly skinSource: LookSource
  readonly customTheme: CustomTheme | null
  readonly theme: Theme
  readonly themeSource: LookSource
  readonly greeting: string | null
  readonly greetingSource: LookSource
  readonly logo: string | null
  readonly logoSource: LookSource
  /**
   * Null also when the icon in effect is the deployment's, since just those of the organisation
   * and the person are passed on.
   */
  readonly favicon: { readonly href: string; readonly source: LookSource } | null
  readonly lockedByOrg: Readonly<
    Record<'style' | 'theme' | 'greeting' | 'logo' | 'favicon', boolean>
  >
}

type Resolved<Value> = ReturnType<typeof resolveBrandValue<Value>>

/** A deployment proposes a value by having one; the person's own choice then stands over it. */
const overDeployment = <Value>(member: Value, isChosen: boolean): Resolved<Value> => ({
  value: member,
  source: isChosen ? 'member' : 'deployment',
  locked: false,
})

function resolveStyle(inputs: LookInputs, org: OrgBranding | null): Resolved<StyleChoice> {
  const { deployment, member, knownSkins } = inputs
  // This comes before all else, so neither the organisation nor the person has a say. `locked`
  // stays false nevertheless, because it ends up in `lockedByOrg` and tells of the organisation's
  // locks alone.
  if (deployment.skinLocked) {
    const value = { skin: deployment.defaultSkin, customTheme: null }
    return { value, source: 'deployment', locked: false }
  }
  // The custom theme goes along with the skin named `custom` and is dropped for others, even if
  // the person has one.
  const own = {
    skin: member.skin,
    customTheme: member.skin === 'custom' ? member.customTheme : null,
  }
  // A deployment with a skin of its own shuts out the organisation's proposal. The value is the
  // member's `skin` in either case; `skinChosen` decides just which source is named.
  if (deployment.skin) return overDeployment(own, member.skinChosen)
  const proposed = org && orgStyleChoice(org.appearance, knownSkins)
  // `own` is handed over twice. As the person's value it counts only if chosen; as the stock value
  // it is what remains when nobody proposes anything. A skin that was not chosen thus loses to the
  // organisation's, or else is used with the source `stock`.
  return resolveBrandValue(proposed, isLocking(org), member.skinChosen ? own : null, own)
}

function resolveTheme({ deployment, member }: LookInputs, org: OrgBranding | null) {
  const { theme, themeChosen } = member
  // The same order as for the skin: a theme of the deployment comes before the organisation is
  // asked.
  if (deployment.theme) return overDeployment(theme, themeChosen)
  const proposed = org?.appearance.defaultTheme ?? null
  return resolveBrandValue(proposed, isLocking(org), themeChosen ? theme : null, theme)
}

/**
 * Only an explicit false locks. Without an organisation the comparison is with undefined, which
 * gives no lock.
 */
const isLocking = (org: OrgBranding | null): boolean => org?.appearance.membersCanChoose === false

function resolveNavTitle(inputs: LookInputs, org: OrgBranding | null): Sourced<string | null> {
  const { deployment, member, hostedVerdile } = inputs
  const own = hostedVerdile ? null : member.navTitle
  // An empty title counts as none and lets the next in line decide.
  if (own) return { value: own, source: 'member' }
  // The product name itself is not handed on: null with the source `deployment` says that the
  // title is not the organisation's.
  if (deployment.productName) return { value: null, source: 'deployment' }
  // Must stand before the check of `sidebarTitle`, or an organisation that wants no title would
  // still get the one it has stored. `resolveBrandLook` reads null from `org` as a hidden title.
  if (hostedVerdile && org?.appearance.sidebarTitleMode === 'none') {
    return { value: null, source: 'org' }
  }
  if (hostedVerdile && org?.sidebarTitle) return { value: org.sidebarTitle, source: 'org' }
  return { value: null, source: 'stock' }
}

export function resolveBrandLook(inputs: LookInputs): BrandLook {
  const { deployment, member, hostedVerdile } = inputs
  // Branding that is switched off counts as no organisation. The helpers must be given this `org`,
  // not `inputs.org`, which may still be a disabled one.
  const org = inputs.org?.enabled ? inputs.org : null
  // Turns an empty string into null, because `resolveBrandValue` takes anything but null for a
  // value.
  const own = (value: string | null): string | null => (hostedVerdile ? null : value || null)

  const style = resolveStyle(inputs, org)
  // Has to be settled before the logo, which the organisation may pick by the theme in effect.
  const theme = resolveTheme(inputs, org)
  const greeting = resolveBrandValue(
    org?.appearance.greeting ?? null,
    isLocking(org),
    greetingOf(member),
    null,
  )
  const logo = resolveImage(
    org && orgLogoFor(org, theme.value),
    own(member.navLogo),
    deployment.logoUrl,
  )
  const icon = resolveImage(org?.iconUrl ?? null, own(member.favicon), deployment.iconUrl)
  const title = resolveNavTitle(inputs, org)
  const isIconOwn = icon.source === 'org' || icon.source === 'member'
  return {
    navTitle: title.value,
    navTitleSource: title.source,
    navTitleHidden: title.source === 'org' && title.value === null,
    navTitleColor: own(member.navTitleColor),
    skin: style.value.skin,
    skinSource: style.source,
    customTheme: style.value.customTheme,
    theme: theme.value,
    themeSource: theme.source,
    greeting: greeting.value,
    greetingSource: greeting.source,
    logo: logo.value,
    logoSource: logo.source,
    favicon: isIconOwn && icon.value ? { href: icon.value, source: icon.source } : null,
    lockedByOrg: {
      style: style.locked,
      theme: theme.locked,
      greeting: greeting.locked,
      logo: false,
      favicon: false,
    },
  }
}

/** The stock greeting was once stored as if somebody had chosen it. */
const greetingOf = ({ greeting }: MemberLook): string | null => {
  // Blank text and the stock greeting both become null, so that the organisation's greeting can
  // win even without a lock.
  const text = greeting?.trim()
  return text && text !== STOCK_GREETING ? text : null
}

function resolveImage(
  org: string | null,
  member: string | null,
  deployment: string | null,
): Sourced<string | null> {
  // The lock is given as false, so a person's image beats the organisation's even where the style
  // is locked; `lockedByOrg` therefore says false for logo and favicon. Once the deployment has an
  // image, the organisation's is passed over and the choice is between the person's and the
  // deployment's.
  if (!deployment) return resolveBrandValue(org, false, member, null)
  return member ? { value: member, source: 'member' } : { value: deployment, source: 'deployment' }
}

/** What the sidebar calls the place: the organisation's title, or what is given. */
export const navTitleOr = (look: BrandLook, fallback: string): string =>
  (look.navTitleSource === 'org' && !look.navTitleHidden && look.navTitle) || fallback
