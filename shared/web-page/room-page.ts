/*
 * Builds a complete HTML document as one string from a title, an optional heading, body markup and
 * a language. The palette lives in custom properties on `:root`, and `color-scheme` there lets
 * `light-dark()` follow the reader's system setting without any script. Styles are inlined in the
 * head, and the empty `data:,` icon keeps the browser from asking the server for a favicon.
 * Nothing is kept between calls.
 */
import { escapeHtml } from '../text/escape-html'

/** The look's own colours, light and dark. */
const STYLE = `
:root { color-scheme: light dark; --wall: light-dark(#f0eee8, #060a13); --surface: light-dark(#fff, #0e1626); --surface-2: light-dark(#f4f4f4, #131d31); --edge: light-dark(#c6b28c, #273450); --line: light-dark(#d3d4d3, #273450); --ink: light-dark(#1b1d1f, #e6eaf2); --ink-3: light-dark(#5b6065, #9aa6ba); --accent: light-dark(#177280, #7cc8d6); --solid: light-dark(#115660, #7cc8d6); --solid-ink: light-dark(#fff, #0a0a0e) }
* { box-sizing: border-box; margin: 0 }
body { min-height: 100vh; display: grid; place-content: center; justify-items: center; padding: 32px 20px; background: var(--wall); color: var(--ink-3); font: 13px/20px 'JetBrains Mono', ui-monospace, 'SF Mono', Menlo, Consolas, monospace; text-align: center }
h1 { color: var(--ink); font-size: 28px; line-height: 36px; font-weight: 500 }
h1::after { content: ''; display: inline-block; width: 13px; height: 22px; margin-left: 10px; vertical-align: -2px; background: var(--accent); animation: blink .9s steps(2, jump-none) infinite }
@keyframes blink { to { opacity: 0 } }
@media (prefers-reduced-motion: reduce) { h1::after { animation: none } }
p { max-width: 52ch; margin-top: 8px; text-wrap: balance }
form { display: grid; gap: 14px; width: min(420px, 100%); margin: 28px 0 20px; padding: 24px; background: var(--surface); box-shadow: 0 -4px var(--edge), 0 4px var(--edge), -4px 0 var(--edge), 4px 0 var(--edge); text-align: left }
button, input { font: inherit; color: var(--ink); border: 0; background: var(--surface); box-shadow: 0 -2px var(--line), 0 2px var(--line), -2px 0 var(--line), 2px 0 var(--line) }
button { display: grid; padding: 12px 16px; text-align: left; cursor: pointer }
button:hover { background: var(--surface-2) } button:active { transform: translateY(2px) }
button b { font-weight: 600 } button span { color: var(--ink-3); overflow-wrap: anywhere }
button.primary { padding: 10px; background: var(--solid); color: var(--solid-ink); font-weight: 600; text-align: center; box-shadow: 0 -2px var(--solid), 0 2px var(--solid), -2px 0 var(--solid), 2px 0 var(--solid), inset 0 -4px rgb(0 0 0 / .2) }
label { display: grid; gap: 6px } input { width: 100%; padding: 8px 12px }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 4px }`

/**
 * One of the few pages that people see in their own browser: they belong to the app's first run, and
 * look like it. One document with nothing to fetch.
 * @param body HTML; whoever writes it escapes what comes from outside
 */
export const roomPage = ({
  title,
  heading = title,
  body,
  language = 'en',
}: {
  /**
   * Plain text, escaped here for the `<title>` tag, and for the `<h1>` too when it stands in for
   * the heading.
   */
  readonly title: string
  /**
   * Only a heading left out or `undefined` falls back to the title. An empty string stays, and
   * leaves an `<h1>` that shows just its blinking block.
   */
  readonly heading?: string
  /**
   * Follows the `<h1>` directly inside a centred grid, so each top-level element becomes a grid
   * item of its own.
   */
  readonly body: string
  /**
   * Written into the `lang` attribute as it stands, so it has to be a bare language tag such as
   * `de`.
   */
  readonly language?: string
}): string => `<!doctype html>
<html lang="${language}"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title><link rel="icon" href="data:,"><style>${STYLE}</style></head>
<body><h1>${escapeHtml(heading)}</h1>${body}</body></html>
`
