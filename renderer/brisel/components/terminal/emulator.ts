import type { ILinkHandler, ITheme, Terminal } from '@xterm/xterm'
import { endAll } from '../../../lib/end-all'
import { openAddress } from '../../../lib/open-address'
import { sharedTranslator } from '../../../lib/i18n'
import { observeSize } from '../../../lib/page/observe-size'
import { parseWebUrl } from '../../lib/web-url'
import { readAloud } from './read-aloud'
import { leadOut } from './way-out'

/** What programs write to. */
export interface Screen {
  readonly terminal: Terminal
  /** Gives back a promise when it has fallen behind: more than 50 MB in waiting would be thrown away. */
  readonly write: (data: string | Uint8Array) => Promise<void> | undefined
}

export interface Emulator extends Screen {
  /** Tells each new size, the first one at once. */
  readonly onSize: (tell: (cols: number, rows: number) => void) => void
  readonly end: () => void
}

const FONT_SIZE = 12.5
const MOST_LINES = 100_000
/** The page takes what is written in one go, until the widget asks it to wait. */
const MOST_WAITING = 256_000
/** The widget looks at the clock between two pieces: larger ones keep everything else waiting. */
const PIECE = 8192

const COLOURS = {
  background: '--bg',
  cursorAccent: '--bg',
  foreground: '--ink',
  cursor: '--ink',
  selectionBackground: '--line-2',
  red: '--danger',
  green: '--success',
  yellow: '--warning',
} as const satisfies Partial<Record<keyof ITheme, string>>

function themeNow(): ITheme {
  const style = getComputedStyle(document.body)
  return Object.fromEntries(
    Object.entries(COLOURS).map(([part, name]) => [part, style.getPropertyValue(name).trim()]),
  )
}

/** What was written long ago, for an emulator that takes the place of another one. */
export interface Replay {
  /** Shows the end of it meanwhile. */
  readonly glimpse: Emulator
  readonly play: (next: Screen) => Promise<unknown>
}

/** A program's link can say one address and lead to another, which shows as soon as the pointer is on it. */
const linksIn = (home: HTMLElement): ILinkHandler => {
  const tell = (address: string) => {
    home.title = address
  }
  return {
    hover: (_, address) => tell(parseWebUrl(address)?.href ?? ''),
    leave: () => tell(''),
    activate(_, address) {
      const url = parseWebUrl(address)
      if (url) openAddress(url.href)
    },
  }
}

const pieceOf = (data: string | Uint8Array, at: number): string | Uint8Array =>
  typeof data === 'string' ? data.slice(at, at + PIECE) : data.subarray(at, at + PIECE)

function writerOf(terminal: Terminal): Screen['write'] {
  let waiting = 0
  let goOn: (() => void) | undefined
  return (data) => {
    waiting += data.length
    for (let at = 0; at < data.length; at += PIECE) {
      const piece = pieceOf(data, at)
      terminal.write(piece, () => {
        waiting -= piece.length
        // Before it has nothing left to draw.
        if (waiting < MOST_WAITING / 2) goOn?.()
      })
    }
    if (waiting <= MOST_WAITING) return undefined
    return new Promise((resolve) => {
      goOn = resolve
    })
  }
}

/**
 * A terminal in an element of the page. Null when the element has left the page while it loaded.
 * @param label for those who hear the page
 * @param replay is played before it shows: to draw all of it would take twice as long
 */
export async function openEmulator(
  home: HTMLElement,
  label: string,
  replay?: Replay,
): Promise<Emulator | null> {
  const font = getComputedStyle(document.body).getPropertyValue('--font-mono').trim()
  const [{ FitAddon, Terminal: Widget }] = await Promise.all([
    import('./widget'),
    // The widget measures the font when it opens.
    document.fonts.load(`${FONT_SIZE}px ${font}`).catch(() => undefined),
  ])
  if (!home.isConnected) return null
  Widget.strings.tooMuchOutput = sharedTranslator('chat')('codingTerminal.moreOutput')
  const terminal = new Widget({
    cursorBlink: true,
    fontFamily: font || 'monospace',
    fontSize: FONT_SIZE,
    lineHeight: 1.15,
    scrollback: MOST_LINES,
    theme: themeNow(),
    linkHandler: linksIn(home),
    // Programs choose their colours for a dark ground.
    minimumContrastRatio: 4.5,
  })
  const write = writerOf(terminal)
  let hasFocus = true
  if (replay) {
    const { glimpse, play } = replay
    terminal.resize(glimpse.terminal.cols, glimpse.terminal.rows)
    await play({ terminal, write })
    hasFocus = home !== document.activeElement && home.contains(document.activeElement)
    glimpse.end()
  }
  const fit = new FitAddon()
  terminal.loadAddon(fit)
  terminal.open(home)
  terminal.textarea?.setAttribute('aria-label', label)
  terminal.textarea?.setAttribute('aria-describedby', home.getAttribute('aria-describedby') ?? '')
  fit.fit()
  if (hasFocus) terminal.focus()

  const look = new MutationObserver(() => {
    terminal.options.theme = themeNow()
  })
  look.observe(document.body, { attributeFilter: ['data-theme', 'data-skin', 'style'] })
  const ends = [
    leadOut(home, terminal),
    readAloud(home, terminal),
    () => look.disconnect(),
    () => terminal.dispose(),
  ]
  return {
    terminal,
    write,
    onSize(tell) {
      const watch = observeSize(home, () => {
        fit.fit()
        tell(terminal.cols, terminal.rows)
      })
      ends.unshift(watch)
    },
    end: () => endAll(ends)(),
  }
}
