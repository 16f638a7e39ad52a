/**
 * The look that a person, or an organisation, makes of a few choices. Every colour of text is moved
 * until it can be read on every surface that it may stand on.
 */
import { isRecord } from '../../../shared/json'
import { readStoredJson, writeStored } from '../storage'
import {
  BLACK,
  WHITE,
  contrastRatio,
  fromHsl,
  luminance,
  mix,
  parseHex,
  toHex,
  toHsl,
  withAlpha,
  type Hsl,
  type Rgb,
} from './colour'

export type Theme = 'light' | 'dark'

/**
 * A recipe holds just the choices. The colours that are drawn come out of themeVariables, so an
 * accent here may differ from the one on the page.
 */
export interface CustomTheme {
  /** Colours are `#` and six digits. */
  readonly accent: string
  /**
   * Null means no choice for this theme. backgroundFor then takes the other theme's background,
   * and the stock surfaces count when both are null.
   */
  readonly bgLight: string | null
  readonly bgDark: string | null
  /** In pixels, up to 16. */
  readonly radius: number
  readonly font: 'standard' | 'mono'
  readonly scanlines: boolean
}

export const DEFAULT_CUSTOM_THEME: CustomTheme = {
  accent: '#a78bfa',
  bgLight: null,
  bgDark: null,
  radius: 6,
  font: 'standard',
  scanlines: false,
}

const RECIPE_KEY = 'vekko.customTheme'

/**
 * Turns -3 into 0 and 40 into 16. NaN would pass through both calls, so loadCustomTheme asks for a
 * finite number first.
 */
const limitRadius = (radius: number): number => Math.min(16, Math.max(0, radius))

/**
 * Each field is judged by itself, so one bad value costs that field and not the whole recipe.
 * Colours need only be strings here: parseHex decides later whether they can be used.
 */
export function loadCustomTheme(): CustomTheme {
  const stored = readStoredJson(RECIPE_KEY)
  if (!isRecord(stored)) return { ...DEFAULT_CUSTOM_THEME }
  const { accent, radius, font, scanlines } = stored
  // An older version had one background for both themes.
  const background = (own: unknown): string | null =>
    [own, stored['bg']].find((value) => typeof value === 'string') ?? null
  return {
    accent: typeof accent === 'string' ? accent : DEFAULT_CUSTOM_THEME.accent,
    bgLight: background(stored['bgLight']),
    bgDark: background(stored['bgDark']),
    radius:
      typeof radius === 'number' && Number.isFinite(radius)
        ? limitRadius(radius)
        : DEFAULT_CUSTOM_THEME.radius,
    font: font === 'mono' ? 'mono' : 'standard',
    scanlines: Boolean(scanlines),
  }
}

/**
 * Nothing is checked on the way in, because loadCustomTheme repairs and limits what it reads.
 */
export const saveCustomTheme = (recipe: CustomTheme): void =>
  void writeStored(RECIPE_KEY, JSON.stringify(recipe))

/** The colours of the stock look, which an accent alone must go with. */
export const STOCK_SURFACES = {
  light: { bg: '#FAFAFA', surface: '#FFFFFF', surface2: '#F4F4F4', surface3: '#ECECEA' },
  dark: { bg: '#080d18', surface: '#0E1626', surface2: '#131D31', surface3: '#1A2640' },
} as const

/** @public for the appearance settings */
export const stockBackground = (theme: Theme): string => STOCK_SURFACES[theme].bg.toLowerCase()

/**
 * Least contrast ratios between a text and each surface it is tried on; black on white reaches 21.
 * Raising one moves more colours away from what was chosen.
 */
export const CONTRAST_TARGETS = { ink: 7, secondary: 4.5, accentText: 4.5, placeholder: 3 } as const

/** Everything that a theme may set, and that has to go with it. */
export const THEME_VARIABLES = [
  '--accent',
  '--accent-2',
  '--accent-3',
  '--accent-bg',
  '--accent-glow',
  '--ring',
  '--accent-solid',
  '--accent-solid-ink',
  '--bg',
  '--surface',
  '--surface-2',
  '--surface-3',
  '--line',
  '--line-2',
  '--sidebar-bg',
  '--surface-glass',
  '--ink',
  '--ink-2',
  '--ink-3',
  '--ink-4',
  '--ink-5',
  '--r-sm',
  '--r',
  '--r-lg',
  '--r-xl',
  '--font-sans',
  '--font-body',
  '--font-display',
] as const
/**
 * A name has to be in THEME_VARIABLES before a function here can set it. That lets
 * applyCustomTheme clear by the same list without missing one.
 */
type ThemeVariables = Readonly<Partial<Record<(typeof THEME_VARIABLES)[number], string>>>

const MONO_FONT_STACK =
  "'JetBrains Mono', ui-monospace, 'SF Mono', SFMono-Regular, Menlo, Consolas, monospace"

/** How a theme's colours lie to each other. Parts of a mix go towards black or white. */
const SCHEMES = {
  light: {
    far: BLACK,
    /** Which way text goes to become readable. */
    step: -0.01,
    glass: 0.96,
    pageShade: 0.04,
    accentBg: 0.12,
    solid: 0.25,
    ink: [0.07, 0.24, 0.38, 0.55],
    surface: 0.6,
    surface2: 0.03,
    surface3: 0.065,
    line: 0.1,
    line2: 0.17,
  },
  dark: {
    far: WHITE,
    step: 0.01,
    glass: 0.72,
    pageShade: 0.1,
    accentBg: 0.14,
    solid: 0,
    ink: [0.96, 0.83, 0.68, 0.5],
    surface: 0.045,
    surface2: 0.075,
    surface3: 0.11,
    line: 0.13,
    line2: 0.2,
  },
} as const

/** The nearest colour of the same hue that can be read on all surfaces. */
function findContrastingColor(
  start: Hsl,
  surfaces: readonly Rgb[],
  target: number,
  theme: Theme,
): Rgb {
  // Light themes darken text and dark themes lighten it. The search goes one way only, so hue and
  // saturation stay as they came.
  const { step, far } = SCHEMES[theme]
  let { lightness } = start
  // A hundred steps of 0.01 span the whole range of lightness, so any start reaches its end. From
  // 0.72 in the light theme it takes 72 steps to get to 0, and the limit below holds it there.
  for (let tries = 0; tries <= 100; tries += 1) {
    const candidate = fromHsl({ ...start, lightness })
    // The start is tried before any step, so a colour that is readable already keeps its
    // lightness.
    if (surfaces.every((surface) => contrastRatio(candidate, surface) >= target)) return candidate
    lightness = Math.min(1, Math.max(0, lightness + step))
  }
  // Black or white is the last resort, and comes back even if it misses the target too.
  return far
}

/** A background that text of its theme can stand on. */
function normalizeBackground(background: string | null, theme: Theme): Rgb | null {
  const colour = parseHex(background)
  if (!colour) return null
  const { hue, saturation } = toHsl(colour)
  // Middle tones fit neither theme. #808080 has a luminance of about 0.22, too dark for 0.6 and
  // too bright for 0.04, so each theme makes its own grey of it.
  const fits = theme === 'light' ? luminance(colour) >= 0.6 : luminance(colour) <= 0.04
  if (fits) return colour
  // The hue survives, while strong colour is held back: #ff0000 keeps its red, but in the light
  // theme drops to a saturation of 0.55 at lightness 0.95, a pale pink.
  const muted =
    theme === 'light' ? { most: 0.55, lightness: 0.95 } : { most: 0.45, lightness: 0.08 }
  return fromHsl({ hue, saturation: Math.min(saturation, muted.most), lightness: muted.lightness })
}

/**
 * An accent that cannot be parsed gives no variables, so the page's own accent stays in force
 * while the rest of the recipe still applies.
 */
function accentVariables(accent: string, surfaces: readonly Rgb[], theme: Theme): ThemeVariables {
  const chosen = parseHex(accent)
  if (!chosen) return {}
  const scheme = SCHEMES[theme]
  const readable = (colour: Rgb): Rgb =>
    findContrastingColor(toHsl(colour), surfaces, CONTRAST_TARGETS.accentText, theme)
  // The other accents derive from this corrected colour and not from the chosen one. Each further
  // mix that serves as text goes through the same search again.
  const main = readable(chosen)
  const solid = mix(main, BLACK, scheme.solid)
  // Takes whichever ink contrasts more with the filled accent. The numbers are #0a0a0e, the dark
  // ink returned below, so the two must change together.
  const isWhiteReadable = contrastRatio(solid, WHITE) >= contrastRatio(solid, [10, 10, 14])
  return {
    '--accent': toHex(main),
    '--accent-2': toHex(readable(mix(main, scheme.far, 0.18))),
    '--accent-3': toHex(readable(mix(main, scheme.far, 0.34))),
    '--accent-bg': withAlpha(main, scheme.accentBg),
    '--accent-glow': withAlpha(main, 0.4),
    '--accent-solid': toHex(solid),
    '--accent-solid-ink': isWhiteReadable ? '#ffffff' : '#0a0a0e',
    '--ring': `0 0 0 3px ${withAlpha(main, 0.32)}`,
  }
}

/**
 * Text is checked against this shade in backgroundVariables, and applyCustomTheme paints the body
 * with it. Sharing the function keeps the two the same.
 */
const pageShade = (background: Rgb, theme: Theme): Rgb =>
  mix(background, BLACK, SCHEMES[theme].pageShade)

function backgroundVariables(background: Rgb, accent: string, theme: Theme): ThemeVariables {
  const scheme = SCHEMES[theme]
  const away = (part: number): Rgb => mix(background, scheme.far, part)
  // Panels go towards white in both themes, unlike the steps made by away, which darken a light
  // page. On a white page the panel is therefore white as well.
  const surface = mix(background, WHITE, scheme.surface)
  const [surface2, surface3] = [away(scheme.surface2), away(scheme.surface3)]
  const shade = pageShade(background, theme)
  // Text is tested against this list, so a new surface that carries text belongs in it. The
  // sidebar needs no entry, being surface2.
  const surfaces = [
    background,
    surface,
    surface2,
    surface3,
    shade,
    // What shows through a pane of glass.
    mix(shade, surface, scheme.glass),
  ]
  const { hue, saturation } = toHsl(background)
  const { ink, secondary, placeholder } = CONTRAST_TARGETS
  // Inks take a little of the background's hue, with saturation held to 0.2. The scheme's
  // lightness is where the search starts, and moves only if the target is missed.
  const text = (lightness: number, target: number): string => {
    const start = { hue, saturation: Math.min(saturation, 0.2), lightness }
    return toHex(findContrastingColor(start, surfaces, target, theme))
  }
  return {
    '--bg': toHex(background),
    '--surface': toHex(surface),
    '--surface-2': toHex(surface2),
    '--surface-3': toHex(surface3),
    '--line': toHex(away(scheme.line)),
    '--line-2': toHex(away(scheme.line2)),
    '--sidebar-bg': toHex(surface2),
    '--surface-glass': withAlpha(surface, scheme.glass),
    '--ink': text(scheme.ink[0], ink),
    '--ink-2': text(scheme.ink[1], secondary),
    '--ink-3': text(scheme.ink[2], secondary),
    '--ink-4': text(scheme.ink[3], placeholder),
    '--ink-5': toHex(away(0.25)),
    ...accentVariables(accent, surfaces, theme),
  }
}

/**
 * A background chosen for one theme serves the other as well. #203060 stays as it is in the dark
 * theme, but the light theme turns it into a very pale blue.
 */
const backgroundFor = ({ bgLight, bgDark }: CustomTheme, theme: Theme): Rgb | null =>
  normalizeBackground(theme === 'light' ? (bgLight ?? bgDark) : (bgDark ?? bgLight), theme)

/**
 * With a background, surfaces, lines and inks are all derived from it. Without one, the accent
 * alone is fitted to the four stock surfaces and nothing else is set.
 */
export function themeVariables(recipe: CustomTheme, theme: Theme): ThemeVariables {
  const background = backgroundFor(recipe, theme)
  if (background) return backgroundVariables(background, recipe.accent, theme)
  const stock = Object.values(STOCK_SURFACES[theme]).map((colour) => parseHex(colour) ?? BLACK)
  return accentVariables(recipe.accent, stock, theme)
}

/** Draws the page by a recipe, or by the stock look. */
export function applyCustomTheme(recipe: CustomTheme | null, theme: Theme = 'dark'): void {
  const { style, classList } = document.body
  // Clearing comes first, since a new recipe may set fewer names than the last one: without it, an
  // old background or mono font would stay.
  for (const name of [...THEME_VARIABLES, 'background']) style.removeProperty(name)
  classList.remove('custom-scanlines', 'custom-bg-active')
  if (!recipe) return

  // Limited again, as setCustomTheme hands over recipes that never went through loadCustomTheme. A
  // radius of 6 gives corners of 2, 6, 10 and 16 pixels, and one of 2 gives 0 for the smallest.
  const radius = limitRadius(recipe.radius)
  const variables: ThemeVariables = {
    ...themeVariables(recipe, theme),
    '--r-sm': `${Math.max(0, radius - 4)}px`,
    '--r': `${radius}px`,
    '--r-lg': `${radius + 4}px`,
    '--r-xl': `${radius + 10}px`,
    ...(recipe.font === 'mono' && {
      '--font-sans': MONO_FONT_STACK,
      '--font-body': MONO_FONT_STACK,
      '--font-display': MONO_FONT_STACK,
    }),
  }
  for (const [name, value] of Object.entries(variables)) style.setProperty(name, value)
  // Read back from the variables because normalizeBackground may have changed the chosen colour.
  // It is absent when only the accent was set, and the body then keeps its stock background.
  const background = parseHex(variables['--bg'])
  if (background) {
    classList.add('custom-bg-active')
    style.background = toHex(pageShade(background, theme))
  }
  classList.toggle('custom-scanlines', recipe.scanlines)
}
