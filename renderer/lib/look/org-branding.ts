/** How an organisation's pages look, and whose choice counts for what. */
import { isRecord, type JsonRecord, trimmed } from '../../../shared/json'
import { DEFAULT_CUSTOM_THEME, type CustomTheme, type Theme } from './custom-theme'
import { getIdentityOrigin } from '../../platform/host'
import { IDENTITY_BASE_URL } from '../hosted/hosted-links'
import { isHexColour } from './colour'

/** What an organisation set for its members. */
export interface OrgAppearance {
  /**
   * 'company' shows the organisation's name, 'custom' the title below with that name as its
   * fallback, and 'none' no title at all.
   */
  readonly sidebarTitleMode: 'company' | 'custom' | 'none'
  readonly sidebarTitle: string | null
  readonly accent: string | null
  readonly backgroundLight: string | null
  readonly backgroundDark: string | null
  readonly font: 'standard' | 'mono' | null
  readonly radius: number | null
  readonly skin: string | null
  readonly defaultTheme: Theme | null
  readonly greeting: string | null
  /**
   * True unless the answer says exactly false, so a missing or odd value leaves members their
   * choice.
   */
  readonly membersCanChoose: boolean
  /** Tell the agent how to use the brand in what it makes. */
  readonly guidelines: string | null
}

export interface OrgBranding {
  readonly enabled: boolean
  readonly orgName: string | null
  /**
   * The title for the sidebar itself. The one inside appearance is the custom wording, which
   * applyAppearanceEdit turns into this one.
   */
  readonly sidebarTitle: string | null
  readonly iconUrl: string | null
  readonly logoUrl: string | null
  readonly logoDarkUrl: string | null
  readonly appearance: OrgAppearance
  readonly canEdit: boolean
}

export const STOCK_GREETING = "Let's knock something off your list"
export const GUIDELINES_MAX_LENGTH = 8000

export const DEFAULT_APPEARANCE: OrgAppearance = {
  sidebarTitleMode: 'company',
  sidebarTitle: null,
  accent: null,
  backgroundLight: null,
  backgroundDark: null,
  font: null,
  radius: null,
  skin: null,
  defaultTheme: null,
  greeting: null,
  membersCanChoose: true,
  guidelines: null,
}

/**
 * Handed out as this very object and not as a copy, so it can be compared by identity and must not
 * be changed.
 */
export const DISABLED_BRANDING: OrgBranding = {
  enabled: false,
  orgName: null,
  sidebarTitle: null,
  iconUrl: null,
  logoUrl: null,
  logoDarkUrl: null,
  appearance: DEFAULT_APPEARANCE,
  canEdit: false,
}

/**
 * Text that is too long is dropped whole. Length is in UTF-16 units here, while orgSidebarName
 * counts code points.
 */
function shortText(value: unknown, maxLength: number): string | null {
  const text = trimmed(value)
  return text !== '' && text.length <= maxLength ? text : null
}

/**
 * Lowercased before the check, so #ABCDEF is kept as #abcdef.
 */
function colourOf(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim().toLowerCase() : null
  return isHexColour(text) ? text : null
}

/**
 * Returns the entry from the list and not the input, which gives the result its narrow type
 * without a cast.
 */
const oneOf = <Known extends string>(known: readonly Known[], value: unknown): Known | null =>
  known.find((one) => one === value) ?? null

/** The server writes names with underscores, this page's own copy does not. */
const fieldsOf = (record: JsonRecord) => (name: string) =>
  record[name] ?? record[name.replaceAll(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)]

/**
 * Bad fields become null or their default one by one, so a single wrong value does not cost the
 * rest. Its own output can be read again with the same result.
 */
export function parseOrgAppearance(value: unknown): OrgAppearance {
  if (!isRecord(value)) return DEFAULT_APPEARANCE
  // Looks for sidebarTitle first and for sidebar_title if that is missing or null.
  const field = fieldsOf(value)
  // Also settles the mode when none is given: a title alone means 'custom', and no title means
  // 'company'.
  const sidebarTitle = shortText(field('sidebarTitle'), 64)
  const background = colourOf(field('background'))
  const radius = field('radius')
  // Number.isInteger refuses text such as '6' as well as 3.5, so Number() converts nothing here
  // and merely satisfies the type.
  const isRadius = Number.isInteger(radius) && Number(radius) >= 0 && Number(radius) <= 16
  const skin = shortText(field('skin'), 32)
  return {
    sidebarTitleMode:
      oneOf(['company', 'custom', 'none'], field('sidebarTitleMode')) ??
      (sidebarTitle ? 'custom' : 'company'),
    sidebarTitle,
    accent: colourOf(field('accent')),
    backgroundLight: colourOf(field('backgroundLight')) ?? background,
    backgroundDark: colourOf(field('backgroundDark')) ?? background,
    font: oneOf(['standard', 'mono'], field('font')),
    radius: isRadius ? Number(radius) : null,
    skin: skin && /^[a-z\d]+(?:-[a-z\d]+)*$/.test(skin) ? skin : null,
    defaultTheme: oneOf(['light', 'dark'], field('defaultTheme')),
    greeting: shortText(field('greeting'), 200),
    membersCanChoose: field('membersCanChoose') !== false,
    guidelines: shortText(field('guidelines'), GUIDELINES_MAX_LENGTH),
  }
}

/** The form in which an appearance is saved. */
export const serializeOrgAppearance = (appearance: OrgAppearance) => ({
  sidebar_title_mode: appearance.sidebarTitleMode,
  sidebar_title: appearance.sidebarTitleMode === 'custom' ? appearance.sidebarTitle : null,
  accent: appearance.accent,
  background_light: appearance.backgroundLight,
  background_dark: appearance.backgroundDark,
  font: appearance.font,
  radius: appearance.radius,
  skin: appearance.skin,
  default_theme: appearance.defaultTheme,
  greeting: appearance.greeting,
  members_can_choose: appearance.membersCanChoose,
  guidelines: appearance.guidelines,
})

/** The desktop may work with another environment than the page was built for. */
const IMAGE_HOST = new URL(getIdentityOrigin() ?? IDENTITY_BASE_URL).host

/** Images come from the hosted service alone: nobody else learns who opens the app. */
export function safeBrandingUrl(text: unknown, expectedHost = IMAGE_HOST): string | null {
  // The URL constructor throws on text that it cannot parse, hence the question first.
  if (typeof text !== 'string' || !URL.canParse(text)) return null
  const { protocol, username, password, host, href } = new URL(text)
  const isPlain = protocol === 'https:' && username === '' && password === ''
  // The parsed host is in lower case, so the expected one is lowered to match. It includes a port
  // that is not the default, which then has to agree too. The result is the parser's spelling of
  // the address, not the text that came in.
  return isPlain && host === expectedHost.toLowerCase() ? href : null
}

/**
 * Without a host, undefined is passed on and safeBrandingUrl falls back to IMAGE_HOST. Only a
 * literal true in enabled counts; otherwise the remaining fields are not read.
 */
export function parseOrgBranding(answer: unknown, expectedHost?: string): OrgBranding {
  if (!isRecord(answer) || answer['enabled'] !== true) return DISABLED_BRANDING
  const field = fieldsOf(answer)
  return {
    enabled: true,
    orgName: shortText(field('orgName'), 256),
    sidebarTitle: shortText(field('sidebarTitle'), 64),
    iconUrl: safeBrandingUrl(field('iconUrl'), expectedHost),
    logoUrl: safeBrandingUrl(field('logoUrl'), expectedHost),
    logoDarkUrl: safeBrandingUrl(field('logoDarkUrl'), expectedHost),
    appearance: parseOrgAppearance(field('appearance')),
    canEdit: field('canEdit') === true,
  }
}

// --- Images -----------------------------------------------------------------------------------

type BrandImageUrls = Pick<OrgBranding, 'iconUrl' | 'logoUrl' | 'logoDarkUrl'>

/** Null for anything but a picture that the address itself holds. */
export const dataImage = (uri: unknown): string | null =>
  typeof uri === 'string' && /^data:image\/(?:png|jpeg|webp);base64,[a-z\d+/]+=*$/i.test(uri)
    ? uri
    : null

/** The desktop's page loads no images from elsewhere: it is given them as data. */
export const withDesktopBrandImages = (
  branding: OrgBranding,
  images: Partial<Readonly<Record<keyof BrandImageUrls, unknown>>> | null | undefined,
): OrgBranding => ({
  ...branding,
  iconUrl: dataImage(images?.iconUrl),
  logoUrl: dataImage(images?.logoUrl),
  logoDarkUrl: dataImage(images?.logoDarkUrl),
})

/**
 * Null passes straight through, and the type parameter keeps a branding that cannot be null from
 * becoming so.
 */
export const withoutBrandImages = <Branding extends OrgBranding | null>(
  branding: Branding,
): Branding => branding && { ...branding, iconUrl: null, logoUrl: null, logoDarkUrl: null }

/**
 * The dark logo is never used in the light theme, but the plain one stands in where a dark theme
 * has no logo of its own.
 */
export const orgLogoFor = ({ logoUrl, logoDarkUrl }: OrgBranding, theme: Theme): string | null =>
  (theme === 'dark' && logoDarkUrl) || logoUrl

// --- Names ------------------------------------------------------------------------------------

/** A name that the sidebar has room for. */
export function orgSidebarName<Fallback>(
  name: string | null | undefined,
  fallback: Fallback,
): string | Fallback {
  // Counted in code points after trimming. A name of 25 characters is not shortened: the caller's
  // fallback takes its place.
  const trimmed = name?.trim() ?? ''
  return trimmed !== '' && Array.from(trimmed).length <= 24 ? trimmed : fallback
}

export function orgSidebarTitle<Fallback>(
  { sidebarTitleMode: mode, sidebarTitle }: OrgAppearance,
  orgName: string | null,
  fallback: Fallback,
): string | Fallback | null {
  // Null means that no title is wanted, which is not the same as having no name: that case returns
  // the fallback.
  if (mode === 'none') return null
  // A custom title comes first, then the company's name, then the fallback. The || below matters,
  // as a title of blanks is empty after trimming and ?? would keep it. The limit of 24 applies to
  // the company's name, not to a custom title.
  const own = mode === 'custom' ? sidebarTitle?.trim() : ''
  return own || orgSidebarName(orgName, fallback)
}

/** The branding as it will be, for the page of whoever edits it: they see it over their own look. */
export function applyAppearanceEdit(
  branding: OrgBranding,
  appearance: OrgAppearance | null,
  fallbackName: string | null = null,
): OrgBranding {
  // Without a draft, or for somebody who may not edit, the same object comes back.
  if (!appearance || !branding.enabled || !branding.canEdit) return branding
  // With membersCanChoose off, the organisation's choices win over the editor's own when the look
  // is resolved. That holds for this copy alone: the draft passed in keeps its value, and is the
  // one to save.
  return {
    ...branding,
    appearance: { ...appearance, membersCanChoose: false },
    sidebarTitle: orgSidebarTitle(appearance, branding.orgName, fallbackName),
  }
}

export interface StyleChoice {
  readonly skin: string
  /** Only for the skin that is made of one. */
  readonly customTheme: CustomTheme | null
}

/**
 * Null means that the organisation has no say in the style, so the choice falls to somebody else.
 */
export function orgStyleChoice(
  appearance: OrgAppearance,
  knownSkins: readonly string[],
): StyleChoice | null {
  const { accent, backgroundLight: bgLight, backgroundDark: bgDark, font, radius } = appearance
  // Compared with null because a radius of 0 is a choice too.
  const isDesigned = [accent, bgLight, bgDark, font, radius].some((value) => value !== null)
  // A named skin wins over the design fields. With 8bit and an accent both set, the accent is
  // ignored.
  const skin = appearance.skin ?? (isDesigned ? 'custom' : null)
  // Also covers 'custom', which has to be among the known skins like any other.
  if (skin === null || !knownSkins.includes(skin)) return null
  if (skin !== 'custom') return { skin, customTheme: null }
  const standard = DEFAULT_CUSTOM_THEME
  // Gaps are filled from the default recipe: an accent of #112233 alone gives radius 6, the
  // standard font and no backgrounds. Scanlines always come from there, as an organisation has no
  // field for them.
  const customTheme = {
    ...standard,
    accent: accent ?? standard.accent,
    bgLight,
    bgDark,
    radius: radius ?? standard.radius,
    font: font ?? standard.font,
  }
  return { skin, customTheme }
}
