import type { ShellOptions, Size } from '../types'
import { systemLanguages } from './languages'

export interface FlagOptions {
  readonly userData: string
  readonly headless: ShellOptions['headless']
  readonly windowSize: Size
  readonly asRoot: boolean
  /** The browser was installed with one language, whatever the person speaks. */
  readonly isMonolingual: boolean
  /** Names and ports that lead to this process, as `from` and `to`. */
  readonly routes: readonly { readonly from: string; readonly to: number }[]
  /** Where no page gets: to ports of this machine by another name than those above, and to hosts. */
  readonly closed?: { readonly ports: readonly number[]; readonly hosts: readonly string[] }
}

/** What the browser does by itself and should not here. */
export const unwantedFeatures: readonly string[] = [
  // A page that comes back from there would keep an old bridge.
  'BackForwardCache',
  // A page that follows one of its own site would be shown only once it has text, which holds the
  // window's first picture.
  'PaintHolding',
  // A process that waits for a page which seldom comes.
  'SpareRendererForSitePerProcess',
  // Fetches scripts in a way that passes by what the browser keeps of their last compilation: it would
  // read the whole page anew at each start.
  'BackgroundResourceFetch',
  // Each window with a line for addresses would load two pages for what is proposed there, which takes longer
  // than to start the browser.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  // Questions to the browser's maker: hints about pages, the time, a search to come.
  'OptimizationHints',
  'NetworkTimeServiceQuerying',
  'PreconnectToSearch',
  // Offers of the browser to the person.
  'Translate',
  'MediaRouter',
]

/** Without a window it knows of no mouse, and pages show all that waits for a pointer. */
const HAS_MOUSE =
  '--blink-settings=primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4'

/**
 * Where clouds tell machines of theirs what only those may know, in each form that an address can have. The rules
 * take no brackets.
 */
const METADATA_ADDRESSES = ['169.254.*', '::ffff:a9fe:*', 'fd00:ec2::254*']

/** Every argument that the browser is started with, and why. Nothing that a user types gets here. */
export function browserFlags(options: FlagOptions): string[] {
  const {
    userData,
    headless,
    windowSize,
    asRoot,
    isMonolingual,
    routes,
    closed = { ports: [], hosts: [] },
  } = options
  const languages = systemLanguages(process.env)
  // The first rule that fits a name holds.
  const mapped = [
    ...routes.map(({ from, to }) => `MAP ${from} 127.0.0.1:${to}`),
    ...closed.ports.map((port) => `MAP *:${port} ~NOTFOUND`),
    ...[...METADATA_ADDRESSES, ...closed.hosts].map((host) => `MAP ${host} ~NOTFOUND`),
  ].join(',')
  return [
    // We steer the browser over a pipe, which no other program can join.
    '--remote-debugging-pipe',
    `--user-data-dir=${userData}`,
    // Windows open only when we ask for them.
    '--no-startup-window',
    `--window-size=${windowSize.width},${windowSize.height}`,
    // Until its page has painted, a window shows the browser's colours: a white one would flash.
    '--force-dark-mode',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    // A new window would draw itself sixty times a second for five seconds, to point out its menu button.
    // Holds for what the browser itself moves, not for pages.
    '--animation-duration-scale=0',
    // Embedded views exist only for an installed app of this kind.
    '--enable-features=IsolatedWebApps,IsolatedWebAppDevMode,ControlledFrame',
    `--disable-features=${unwantedFeatures.join(',')}`,
    // Sites turn away browsers that say they are steered. What a shared worker does, nobody can see.
    '--disable-blink-features=AutomationControlled,SharedWorker',
    // Gives the app's page its fixed address, and the relay the requests to the local server.
    `--host-resolver-rules=${mapped}`,
    // The agent works, and answers stream in, while the window is covered or minimised.
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    '--disable-background-timer-throttling',
    // The browser sends nothing of its own to its maker.
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-domain-reliability',
    '--disable-sync',
    '--disable-default-apps',
    // Only an extension can pause a download; ours is loaded over the pipe.
    '--enable-unsafe-extension-debugging',
    // Its own password store would ask for the keychain; our secrets don't live in it.
    '--password-store=basic',
    '--use-mock-keychain',
    // Two fingers on a touchpad would enlarge the whole window, its menus included.
    '--disable-pinch',
    // The voice mode answers aloud without a click before each answer.
    '--autoplay-policy=no-user-gesture-required',
    // Pages choose their texts by it. The browser may lack a language that they have.
    ...(languages.length > 0 ? [`--accept-lang=${languages.join(',')}`] : []),
    // Fields for dates would read "03/08" everywhere. Now they follow their `lang`, if they are made with it.
    ...(isMonolingual ? ['--enable-blink-features=LangAttributeAwareFormControlUI'] : []),
    ...(headless ? ['--headless', '--disable-gpu'] : []),
    ...(headless === 'picture' ? [HAS_MOUSE] : []),
    // The sandbox refuses to run as root; the second flag hides the warning about that.
    ...(asRoot ? ['--no-sandbox', '--test-type'] : []),
  ]
}
