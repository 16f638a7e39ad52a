/*
 * Builds the replies that the practice sites have in common: a whole HTML page with its style
 * inside, a redirect, and a table to download. A site passes its own names, places and body to
 * sitePage and returns the result from its route. The style and an empty icon travel within the
 * page, so it needs no second request for either.
 */
import { escapeHtml } from '../../../shared/text/escape-html'
import type { Reply } from '../../../node/http/replies'
import style from './style.css?raw'

export interface SitePage {
  readonly site: string
  readonly name: string
  readonly title: string
  /** The site's own places, by their paths. */
  readonly places: Readonly<Record<string, string>>
  /** HTML. Whoever writes it escapes what comes from outside. */
  readonly body: string
}

export function sitePage({ site, name, title, places, body }: SitePage): Reply {
  // The links keep the order in which the site wrote its places.
  const links = Object.entries(places).map(([path, place]) => `<a href="${path}">${place}</a>`)
  // Only the title is escaped here. Name, places and body go in as they come, so a site must
  // escape any text from a request before it puts it into the body.
  return {
    kind: 'bytes',
    type: 'text/html; charset=utf-8',
    body: `<!doctype html>
<html lang="en" data-site="${site}"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title><link rel="icon" href="data:,"><style>${style}</style></head>
<body><header><b><a href="/">${name}</a></b><nav>${links.join('')}</nav></header><main>${body}</main>
<footer>${name} is made up, for practice. It lives on this machine, and nothing you do here leaves it.</footer></body></html>`,
  }
}

/** Fields under the sky, in the colours of a season. */
export const fields = (sky: string, sun: string, near: string, far: string): string =>
  `<svg class="scene" viewBox="0 0 920 260" role="img" aria-label="Fields under a low sun"><rect width="920" height="260" fill="${sky}"/><circle cx="690" cy="112" r="46" fill="${sun}"/><path d="M0 150Q230 96 460 140T920 118V260H0Z" fill="${far}"/><path d="M0 196Q260 142 520 190T920 172V260H0Z" fill="${near}"/><path d="M96 176v-46m0 0-34-20m34 20 34-20m-34 20-20 32m20-32 20 32" stroke="${sky}" stroke-width="5" stroke-linecap="round"/><path d="M84 176h24l6 44H78Z" fill="${sky}"/></svg>`

/**
 * Status 303 makes the browser fetch the new address with GET, even after a form was posted.
 * Location is spread in last, so the given headers, such as a cookie, cannot replace it.
 */
export const redirectTo = (
  path: string,
  headers: Readonly<Record<string, string>> = {},
): Reply => ({
  kind: 'bytes',
  status: 303,
  type: 'text/plain',
  body: '',
  headers: { ...headers, Location: path },
})

/** A price as these pages write it. */
export const perKilo = (price: number): string => `€ ${price.toFixed(2)}`

/** A table to save. */
export const priceList = (file: string, rows: readonly (readonly [string, number])[]): Reply => ({
  kind: 'bytes',
  type: 'text/csv; charset=utf-8',
  headers: { 'Content-Disposition': `attachment; filename="${file}"` },
  body: [['Flour', 'Euros a kilo'], ...rows].map((row) => row.join(',')).join('\n'),
})
