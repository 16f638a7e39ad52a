/*
 * Checks how the page's look is put together, from single colours up to the question of whose
 * choice counts. Most tests hand literal input to a function and compare the answer; the custom
 * theme's tests also go through localStorage and the styles and classes of the document's body, so
 * they need a browser-like environment. The cases for resolveBrandLook all start from one stock
 * input and change a few parts of it. Storage and stubbed globals are reset after each test, but
 * the body and the language are not, so tests that change those put them back themselves.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { IDENTITY_BASE_URL } from '../hosted/hosted-links'
import {
  displayToggleMode,
  readDisplayStyle,
  stylesWith,
  switchStyleLabel,
} from '../display-styles'
import { setLanguagePreference } from '../i18n'
import { resolveBrandLook, type LookInputs } from './brand-look'
import { contrastRatio, fromHsl, parseHex, toHex, toHsl } from './colour'
import {
  DEFAULT_CUSTOM_THEME,
  STOCK_SURFACES,
  THEME_VARIABLES,
  applyCustomTheme,
  loadCustomTheme,
  saveCustomTheme,
  themeVariables,
  type Theme,
} from './custom-theme'
import { loadDeploymentBrand } from './deployment-brand'
import { keepDataUriIcons, orgIconsFromList } from './org-icons'
import {
  DISABLED_BRANDING,
  applyAppearanceEdit,
  parseOrgBranding,
  serializeOrgAppearance,
} from './org-branding'

// Each row of a table counts as a test, so a recipe stored by one row cannot reach the next.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

describe('a look of one’s own', () => {
  test('a colour survives its way through hue and lightness', () => {
    // Black, white and grey have no hue, yet they too must come back digit for digit.
    for (const colour of ['#a78bfa', '#000000', '#ffffff', '#12fe77', '#808080']) {
      const rgb = parseHex(colour)
      // If parsing fails, null reaches the comparison and fails it.
      expect(rgb && toHex(fromHsl(toHsl(rgb)))).toBe(colour)
    }
    // The largest ratio there is: (1 + 0.05) / (0 + 0.05).
    expect(contrastRatio('#000000', '#ffffff')).toBeCloseTo(21)
  })

  // Null takes the path of the stock surfaces. #ffe9a0 is bright enough for the light theme and
  // #203060 dark enough for the dark one, while #808080 and #ff0000 fit neither and have to be
  // changed.
  const BACKGROUNDS = [null, '#ffffff', '#000000', '#808080', '#ffe9a0', '#203060', '#ff0000']
  // White and yellow must darken a lot in the light theme, and black must lighten in the dark one,
  // so the search is tried in both directions.
  const ACCENTS = ['#a78bfa', '#ffff00', '#000000', '#00ff00', '#ffffff']

  test.each(['light', 'dark'] as const)('every text can be read on every %s surface', (theme) => {
    for (const background of BACKGROUNDS) {
      for (const accent of ACCENTS) {
        const recipe = { ...DEFAULT_CUSTOM_THEME, accent, bgLight: background, bgDark: background }
        const made = themeVariables(recipe, theme)
        const stock = STOCK_SURFACES[theme]
        // Without a background no surface variables are made, so the accent is measured on the
        // stock colours.
        const surfaces = background
          ? [made['--bg'], made['--surface'], made['--surface-2'], made['--surface-3']]
          : Object.values(stock)
        // The worst surface decides: good contrast on three does not make up for the fourth.
        const least = (text: string | undefined) =>
          Math.min(...surfaces.map((surface) => contrastRatio(text ?? '', surface ?? '')))
        // Names the pair in a failure, as one test runs through 35 of them.
        const about = `${accent} on ${background}`
        expect(least(made['--accent']), about).toBeGreaterThanOrEqual(4.5)
        // Inks are made only along with a background, so there is nothing more to measure.
        if (!background) continue
        expect(least(made['--ink']), about).toBeGreaterThanOrEqual(7)
        // This ink shares its target with --ink-2 but starts closer to the background, at 0.38
        // against 0.24 in the light theme, so it is the harder case.
        expect(least(made['--ink-3']), about).toBeGreaterThanOrEqual(4.5)
        expect(least(made['--ink-4']), about).toBeGreaterThanOrEqual(3)
      }
    }
  })

  test('it goes as it came, without a trace', () => {
    // White fits the light theme, so --bg comes out unchanged.
    const recipe = { ...DEFAULT_CUSTOM_THEME, bgLight: '#ffffff', scanlines: true }
    applyCustomTheme({ ...recipe, font: 'mono' }, 'light')
    const { style, classList } = document.body
    expect(style.getPropertyValue('--bg')).toBe('#ffffff')
    // The default radius of 6, plus 10.
    expect(style.getPropertyValue('--r-xl')).toBe('16px')
    expect(style.getPropertyValue('--font-sans')).toContain('JetBrains Mono')
    // The order is that of the calls in applyCustomTheme, and the body must have had no classes
    // before.
    expect([...classList]).toEqual(['custom-bg-active', 'custom-scanlines'])
    // Background, accent and mono font together set all names in the list. A name that no function
    // sets would fail here.
    const set = () => THEME_VARIABLES.filter((name) => style.getPropertyValue(name) !== '')
    expect(set()).toEqual(THEME_VARIABLES)
    applyCustomTheme(null)
    expect([...set(), ...classList]).toEqual([])
  })

  // The accent is given as a word, not in hex. With no background either, nothing is left to set.
  test('an accent that is no colour costs only itself', () => {
    expect(themeVariables({ ...DEFAULT_CUSTOM_THEME, accent: 'red' }, 'dark')).toEqual({})
  })

  // In the last row bgLight has its own value, bgDark falls back to bg, 40 is cut to 16, and the
  // unknown font becomes the standard one.
  test.each([
    ['nothing', null, DEFAULT_CUSTOM_THEME],
    ['what is no record', '[', DEFAULT_CUSTOM_THEME],
    [
      'one background for both themes',
      '{"bg":"#111111","bgLight":"#eeeeee","radius":40,"font":"serif"}',
      { ...DEFAULT_CUSTOM_THEME, bgLight: '#eeeeee', bgDark: '#111111', radius: 16 },
    ],
  ])('storage may hold %s', (_name, stored, expected) => {
    if (stored) localStorage.setItem('vekko.customTheme', stored)
    expect(loadCustomTheme()).toEqual(expected)
    // What was repaired must stay as it is when saved and loaded again.
    saveCustomTheme(expected)
    expect(loadCustomTheme()).toEqual(expected)
  })
})

describe('an organisation’s branding', () => {
  const HOST = 'auth.example'
  // Several fields each break one rule: a logo without https, one with a user name in its address,
  // a radius that is no whole number, and a skin with characters that ids may not have. The single
  // background has to serve both themes.
  const answer = {
    enabled: true,
    orgName: ' Acme ',
    iconUrl: `https://${HOST}/icon.png?v=1`,
    logoUrl: `http://${HOST}/logo.png`,
    logoDarkUrl: `https://me@${HOST}/logo.png`,
    appearance: { background: '#ABCDEF', radius: 3.5, skin: 'No!', members_can_choose: false },
    canEdit: true,
  }

  test('takes what can be trusted, and reads back what was kept of it', () => {
    const branding = parseOrgBranding(answer, HOST)
    expect(branding).toMatchObject({
      orgName: 'Acme',
      iconUrl: answer.iconUrl,
      logoUrl: null,
      logoDarkUrl: null,
      appearance: {
        backgroundLight: '#abcdef',
        backgroundDark: '#abcdef',
        radius: null,
        skin: null,
        membersCanChoose: false,
      },
    })
    // The page's own copy has camel-case names and the serialized form has underscores; both must
    // read back to the same branding.
    expect(parseOrgBranding(JSON.parse(JSON.stringify(branding)), HOST)).toEqual(branding)
    const sent = serializeOrgAppearance(branding.appearance)
    expect(parseOrgBranding({ ...answer, appearance: sent }, HOST)).toEqual(branding)
    // The text 'true' does not switch branding on. toBe asks for the shared constant itself, not
    // for an equal copy.
    expect(parseOrgBranding({ ...answer, enabled: 'true' })).toBe(DISABLED_BRANDING)
  })

  test('names the sidebar by the company, as far as there is room', () => {
    const branding = parseOrgBranding(answer, HOST)
    // A custom title of blanks counts as none, so the company's name takes its place.
    const edited = {
      ...branding.appearance,
      sidebarTitleMode: 'custom',
      sidebarTitle: ' ',
    } as const
    expect(applyAppearanceEdit(branding, edited).sidebarTitle).toBe('Acme')
    // One character more than the 24 that orgSidebarName allows, so the fallback is used.
    const long = { ...branding, orgName: 'x'.repeat(25) }
    expect(applyAppearanceEdit(long, edited, 'Home').sidebarTitle).toBe('Home')
    // Whoever may not edit gets the branding back unchanged, and the answer above had no sidebar
    // title.
    expect(applyAppearanceEdit({ ...branding, canEdit: false }, edited).sidebarTitle).toBeNull()
  })
})

test('icons of organisations come from the hosted service, or as data', () => {
  const own = `${IDENTITY_BASE_URL}/icon.png`
  // The id is trimmed, the icon from another host is dropped, and the entry that is no record is
  // passed over.
  const orgs = [{ id: ' a ', iconUrl: own }, { id: 'b', iconUrl: 'https://else.where/i.png' }, 1]
  expect(orgIconsFromList({ orgs })).toEqual({ a: own })
  const data = 'data:image/png;base64,AAAA'
  expect(keepDataUriIcons({ a: data, b: own, c: 'data:text/html;base64,AAAA' })).toEqual({
    a: data,
  })
})

describe('whose look counts', () => {
  const stock: LookInputs = {
    deployment: {
      productName: null,
      skinLocked: false,
      defaultSkin: 'normal',
      skin: null,
      theme: null,
      logoUrl: null,
      iconUrl: null,
    },
    org: null,
    member: {
      skin: 'normal',
      skinChosen: false,
      customTheme: DEFAULT_CUSTOM_THEME,
      theme: 'dark',
      themeChosen: false,
      greeting: null,
      navLogo: null,
      favicon: null,
      navTitle: null,
      navTitleColor: null,
    },
    knownSkins: ['normal', '8bit', 'custom'],
  }
  // Goes through the real parser, so the rows can use the server's underscored names and leave the
  // rest to the defaults.
  const org = (appearance: object, more = {}) =>
    parseOrgBranding({ enabled: true, orgName: 'Acme', appearance, ...more })
  // Deployment and member are merged field by field with the stock input. Other parts, such as
  // org, are replaced whole.
  const look = (changes: {
    [Part in keyof LookInputs]?: Partial<LookInputs[Part]> | LookInputs[Part]
  }) =>
    resolveBrandLook({
      ...stock,
      ...changes,
      deployment: { ...stock.deployment, ...changes.deployment },
      member: { ...stock.member, ...changes.member },
    } as LookInputs)
  const light: Theme = 'light'
  const chosen = { theme: 'dark', themeChosen: true, skin: '8bit', skinChosen: true } as const

  test.each([
    ['the stock look', {}, { skin: 'normal', skinSource: 'stock', navTitle: null, favicon: null }],
    [
      'an organisation that locks, before the person',
      { org: org({ default_theme: light, members_can_choose: false }), member: chosen },
      {
        theme: light,
        themeSource: 'org',
        skin: '8bit',
        lockedByOrg: { theme: true, style: false },
      },
    ],
    [
      'the person, before an organisation that does not',
      { org: org({ default_theme: light, accent: '#112233' }), member: chosen },
      { theme: 'dark', themeSource: 'member', skin: '8bit', customTheme: null },
    ],
    [
      'an organisation’s design, as long as nobody chose',
      { org: org({ accent: '#112233' }) },
      { skin: 'custom', skinSource: 'org', customTheme: { accent: '#112233', radius: 6 } },
    ],
    ['no style that is unknown', { org: org({ skin: 'odd' }) }, { skinSource: 'stock' }],
    [
      'a deployment that locks the style',
      { deployment: { skinLocked: true }, org: org({ accent: '#112233' }), member: chosen },
      { skin: 'normal', skinSource: 'deployment' },
    ],
    [
      'the organisation’s greeting, over one that nobody wrote',
      {
        org: org({ greeting: 'Hi' }),
        member: { greeting: "Let's knock something off your list" },
      },
      { greeting: 'Hi', greetingSource: 'org' },
    ],
    [
      'no title, where an organisation on the hosted page wants none',
      {
        org: org({ sidebar_title_mode: 'none' }),
        member: { navTitle: 'Mine' },
        hostedVerdile: true,
      },
      { navTitle: null, navTitleHidden: true },
    ],
    [
      'the deployment’s logo, and no icon besides the one that its page names',
      { deployment: { logoUrl: '/brand/l.svg', iconUrl: '/brand/i.svg' } },
      { logo: '/brand/l.svg', logoSource: 'deployment', favicon: null },
    ],
  ])('%s', (_name, changes, expected) => {
    // Only the fields that a row names are compared.
    expect(look(changes)).toMatchObject(expected)
  })
})

describe('a deployment’s brand', () => {
  test('the desktop has none, and a deployment’s has only what fits', () => {
    expect(loadDeploymentBrand(false, { productName: 'X' })).toEqual({ status: 'off' })
    expect(loadDeploymentBrand(true, [])).toEqual({ status: 'failed' })
    // The emojis are 64 code points but 128 UTF-16 units. A theme of null counts as not set and so
    // is missing from the dropped names, unlike the two bad paths and the 'yes'.
    const load = loadDeploymentBrand(true, {
      productName: '🙂'.repeat(64),
      logoUrl: '/brand/logo.svg?v=1.2',
      iconUrl: '/brand/sub/icon.svg',
      appleTouchIconUrl: '/brand/.hidden',
      theme: null,
      skinLocked: 'yes',
    })
    expect(load).toMatchObject({
      brand: { productName: '🙂'.repeat(64), logoUrl: '/brand/logo.svg?v=1.2', iconUrl: null },
      dropped: ['iconUrl', 'appleTouchIconUrl', 'skinLocked'],
    })
  })

  test('its style comes first, unless the stock look has one of that name', () => {
    expect(stylesWith({ id: 'acme', label: 'Acme' })[0]).toMatchObject({
      id: 'acme',
      title: 'Use the Acme look.',
    })
    // A deployment cannot rename a stock style by using its id.
    expect(stylesWith({ id: 'normal', label: 'Mine' })[0]).toMatchObject({ label: 'Normal' })
    expect(readDisplayStyle()).toBe('normal')
  })

  test('a style reads in the page’s language', async () => {
    // The label names the style that a click leads to, so 8bit offers the normal one. English is
    // set again for the tests that follow.
    await setLanguagePreference('ja')
    expect(switchStyleLabel('8bit')).toBe('ノーマルスタイルに切り替え')
    await setLanguagePreference('en')
  })

  // A lock on the theme alone still leaves the menu. With both locked there is nothing to toggle,
  // hence null.
  test.each([
    [{}, null, 'menu'],
    [{}, { theme: true }, 'menu'],
    [{ show8bitToggle: false }, null, 'theme'],
    [{ showThemeToggle: false }, null, 'style'],
    [{}, { theme: true, style: true }, null],
  ])('toggles %j with locks %j show as %s', (toggles, locks, expected) => {
    expect(displayToggleMode(toggles, locks)).toBe(expected)
  })
})
