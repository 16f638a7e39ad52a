/** The looks of the interface. The body carries the chosen one as `data-skin`. */
import type { DeploymentLook } from './look/brand-look'
import { deploymentBrand, deploymentBrandLoad, type DeploymentBrand } from './look/deployment-brand'
import { sharedTranslator } from './i18n'
import { readStored, writeStored } from './storage'

export interface DisplayStyle {
  readonly id: string
  readonly label: string
  readonly icon?: 'gamepad' | 'palette'
  readonly title: string
}

const STOCK_STYLES: readonly DisplayStyle[] = [
  { id: 'normal', label: 'Normal', title: 'Use the standard look.' },
  { id: '8bit', label: '8-Bit', icon: 'gamepad', title: 'Use the retro 8-Bit look.' },
  { id: 'custom', label: 'Custom', icon: 'palette', title: 'Design your own look.' },
]

/** A deployment's own style comes first, and so is the one to begin with. */
export function stylesWith(own: DeploymentBrand['skin']): readonly DisplayStyle[] {
  if (!own || STOCK_STYLES.some(({ id }) => id === own.id)) return STOCK_STYLES
  return [{ ...own, title: `Use the ${own.label} look.` }, ...STOCK_STYLES]
}

export const DISPLAY_STYLES = stylesWith(deploymentBrand?.skin ?? null)
export const defaultDisplayStyle = DISPLAY_STYLES[0]?.id ?? 'normal'
export const displayStyleLocked = deploymentBrand?.skinLocked === true

export const deploymentLook: DeploymentLook = {
  productName: deploymentBrand?.productName ?? null,
  skinLocked: displayStyleLocked,
  defaultSkin: defaultDisplayStyle,
  skin: DISPLAY_STYLES === STOCK_STYLES ? null : defaultDisplayStyle,
  theme: deploymentBrand?.theme ?? null,
  logoUrl: deploymentBrand?.logoUrl ?? null,
  iconUrl: deploymentBrand?.iconUrl ?? null,
}

const STYLE_KEY = 'vekko.skin'

export const normalizeDisplayStyle = (id: string | null): string =>
  (!displayStyleLocked && DISPLAY_STYLES.find((style) => style.id === id)?.id) ||
  defaultDisplayStyle

export const readDisplayStyle = (): string => normalizeDisplayStyle(readStored(STYLE_KEY))

export function saveDisplayStyle(id: string): void {
  // Without its brand the page does not know all styles, and would forget a choice among them.
  if (displayStyleLocked || deploymentBrandLoad.status === 'failed') return
  writeStored(STYLE_KEY, normalizeDisplayStyle(id))
}

/** A deployment names its own style; the others are in every language. */
export const displayStyleLabel = (id: string): string =>
  id === 'normal' || id === '8bit' || id === 'custom'
    ? sharedTranslator('settings')(`appearance.skins.${id}.label`)
    : (DISPLAY_STYLES.find((style) => style.id === id)?.label ?? id)

export const nextDisplayStyle = (id: string): string =>
  id === '8bit' ? defaultDisplayStyle : '8bit'

export const switchStyleLabel = (id: string): string =>
  sharedTranslator('projects')('messages.displayToggle.switchStyle', {
    style: displayStyleLabel(nextDisplayStyle(id)),
  })

interface Toggles {
  readonly showThemeToggle?: boolean
  readonly show8bitToggle?: boolean
}
interface Locks {
  readonly theme?: boolean
  readonly style?: boolean
}

/** Which control the frame shows for the look: for both, for one, or none. */
export function displayToggleMode(
  { showThemeToggle, show8bitToggle }: Toggles,
  locks: Locks | null,
): 'menu' | 'theme' | 'style' | null {
  const offersTheme = showThemeToggle !== false
  const offersStyle = !displayStyleLocked && show8bitToggle !== false
  const theme = offersTheme && !locks?.theme
  const style = offersStyle && !locks?.style
  if ((theme && offersStyle) || (style && offersTheme)) return 'menu'
  return theme ? 'theme' : style ? 'style' : null
}
