import { STOCK_PRODUCT_NAME } from '../../shared/product-name'
import { sharedTranslator } from './i18n'

/** The looks of the interface. The body carries the chosen one as `data-skin`. */
export interface DisplayStyle {
  readonly id: string
  readonly label: string
  readonly icon?: 'gamepad' | 'palette'
  readonly title: string
}

export const DISPLAY_STYLES: readonly DisplayStyle[] = [
  { id: 'normal', label: 'Normal', title: 'Use the standard look.' },
  { id: '8bit', label: '8-Bit', icon: 'gamepad', title: 'Use the retro 8-Bit look.' },
  { id: 'custom', label: 'Custom', icon: 'palette', title: 'Design your own look.' },
]
export const defaultDisplayStyle = 'normal'
export const displayStyleLocked: boolean = false

const STYLE_KEY = 'vekko.skin'

export const normalizeDisplayStyle = (id: string | null): string =>
  DISPLAY_STYLES.find((style) => style.id === id)?.id ?? defaultDisplayStyle

export function readDisplayStyle(): string {
  try {
    return normalizeDisplayStyle(localStorage.getItem(STYLE_KEY))
  } catch {
    return defaultDisplayStyle
  }
}

export function saveDisplayStyle(id: string): void {
  try {
    localStorage.setItem(STYLE_KEY, normalizeDisplayStyle(id))
  } catch {
    // Without storage the choice still holds until the page closes.
  }
}

export const displayStyleLabel = (id: string): string =>
  DISPLAY_STYLES.find((style) => style.id === id)?.label ?? id

export const nextDisplayStyle = (id: string): string =>
  id === '8bit' ? defaultDisplayStyle : '8bit'

export const switchStyleLabel = (id: string): string =>
  sharedTranslator('projects')('messages.displayToggle.switchStyle', {
    style: displayStyleLabel(nextDisplayStyle(id)),
  })

export const brandProductName = (stock: string = STOCK_PRODUCT_NAME): string => stock
export const brandLogoUrl = (): string | null => null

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
