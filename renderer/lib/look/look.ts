/**
 * How the page looks now. Everything that has a say in it comes together here; the page's body
 * carries the outcome, and everything draws by the body.
 */
import { textOrNull } from '../../../shared/json'
import type { JsonRecord } from '../../../shared/json'
import {
  DISPLAY_STYLES,
  defaultDisplayStyle,
  deploymentLook,
  displayStyleLocked,
  normalizeDisplayStyle,
  readDisplayStyle,
  saveDisplayStyle,
} from '../display-styles'
import { host } from '../../platform/host'
import { readStored, writeStored } from '../storage'
import { createStore } from '../store'
import { resolveBrandLook, type BrandLook, type MemberLook } from './brand-look'
import {
  DEFAULT_CUSTOM_THEME,
  applyCustomTheme,
  loadCustomTheme,
  saveCustomTheme,
  type CustomTheme,
  type Theme,
} from './custom-theme'
import type { OrgBranding } from './org-branding'

const THEME_KEY = 'vekko.theme'
const THEME_CHOSEN_KEY = 'vekko.themeChosen'
const SKIN_CHOSEN_KEY = 'vekko.skinChosen'

/** What somebody chose on this machine, and what their settings say of the brand. */
let member: MemberLook = {
  skin: defaultDisplayStyle,
  skinChosen: false,
  customTheme: DEFAULT_CUSTOM_THEME,
  theme: 'dark',
  themeChosen: false,
  greeting: null,
  navLogo: null,
  favicon: null,
  navTitle: null,
  navTitleColor: null,
}
let org: OrgBranding | null = null

const resolve = (): BrandLook =>
  resolveBrandLook({
    deployment: deploymentLook,
    org,
    member,
    knownSkins: DISPLAY_STYLES.map(({ id }) => id),
    hostedVerdile: org !== null && (host.isWeb || org.enabled),
  })

export const look = createStore(resolve())

/** The page's moving background, where it has one. */
interface Background {
  readonly setTheme: (theme: Theme) => void
  readonly setActive: (isActive: boolean) => void
  readonly setFrameRate: (framesPerSecond: number) => void
}
export const pageBackground = (): Partial<Background> =>
  (window as { gravityField?: Partial<Background> }).gravityField ?? {}

function draw({ theme, skin, customTheme }: BrandLook): void {
  const { classList, dataset } = document.body
  dataset['theme'] = theme
  dataset['skin'] = skin
  classList.toggle('app-theme-light', theme === 'light')
  classList.toggle('app-theme-dark', theme === 'dark')
  applyCustomTheme(customTheme, theme)
  pageBackground().setTheme?.(theme)
}

function update(): void {
  const next = resolve()
  if (JSON.stringify(next) === JSON.stringify(look.get())) return
  look.set(next)
  draw(next)
}

const change = (changes: Partial<MemberLook>): void => {
  member = { ...member, ...changes }
  update()
}

/** Gives the page the look that was chosen, before anything is drawn. */
export function startLook(): void {
  const skin = readDisplayStyle()
  const stored = readStored(THEME_KEY)
  const theme = stored === 'light' || stored === 'dark' ? stored : (deploymentLook.theme ?? 'dark')
  member = {
    ...member,
    skin,
    // Older versions did not note it: what is not the standard was chosen.
    skinChosen: readStored(SKIN_CHOSEN_KEY) === '1' || skin !== defaultDisplayStyle,
    customTheme: loadCustomTheme(),
    theme,
    themeChosen: readStored(THEME_CHOSEN_KEY) === '1' || stored === 'light',
  }
  update()
  draw(look.get())
}

export function setTheme(theme: Theme): void {
  if (look.get().lockedByOrg.theme) return
  writeStored(THEME_KEY, theme)
  writeStored(THEME_CHOSEN_KEY, '1')
  change({ theme, themeChosen: true })
}
export const flipTheme = (): void => setTheme(look.get().theme === 'dark' ? 'light' : 'dark')

export function setSkin(id: string): void {
  if (displayStyleLocked || look.get().lockedByOrg.style) return
  saveDisplayStyle(id)
  writeStored(SKIN_CHOSEN_KEY, '1')
  change({ skin: normalizeDisplayStyle(id), skinChosen: true })
}

/** @public for the appearance settings */
export function setCustomTheme(customTheme: CustomTheme): void {
  const { skin, skinSource, lockedByOrg } = look.get()
  if (lockedByOrg.style) return
  saveCustomTheme(customTheme)
  // Who changes the look that somebody else proposed makes it their own.
  const isAdopted = skin === 'custom' && skinSource !== 'member'
  change({ customTheme })
  if (isAdopted) setSkin('custom')
}

/**
 * The look in effect, or the person's own recipe.
 * @public for the appearance settings
 */
export const shownCustomTheme = (): CustomTheme => look.get().customTheme ?? member.customTheme

export function setOrgLook(branding: OrgBranding | null): void {
  org = branding
  update()
}

/** Takes over what the person's settings say of the brand. */
export const setMemberBrand = (settings: JsonRecord): void =>
  change({
    greeting: textOrNull(settings['greeting']),
    navLogo: textOrNull(settings['navLogo']),
    favicon: textOrNull(settings['favicon']),
    navTitle: textOrNull(settings['navTitle']),
    navTitleColor: textOrNull(settings['navTitleColor']),
  })
