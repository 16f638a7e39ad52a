import type { Tell } from './tell'

/** They stay in the page: one runs there, the others are made there. */
const OWN_SCHEMES: readonly string[] = ['javascript:', 'blob:', 'data:']

/** Where something leads that the page's frame doesn't show, or null. */
function outside(address: string): URL | null {
  if (!URL.canParse(address, document.baseURI)) return null
  const url = new URL(address, document.baseURI)
  return url.origin === location.origin || OWN_SCHEMES.includes(url.protocol) ? null : url
}

/** Drawings have links of their own kind. */
function addressOf(link: EventTarget): string {
  if (link instanceof HTMLAnchorElement || link instanceof HTMLAreaElement) return link.href
  return link instanceof SVGAElement ? link.href.baseVal : ''
}

const openOutside = ({ href }: URL) => open(href, '_blank', 'noopener')

/** The app alone can fetch what lies beside a page whose frame has no address. */
const isBeside = ({ href }: URL): boolean =>
  location.protocol === 'about:' &&
  URL.canParse('.', document.baseURI) &&
  href.startsWith(new URL('.', document.baseURI).href)

/**
 * The page's frame shows no other site, and would be blank after a press on a link that leads to one.
 * Such a link opens outside, as if it said so itself, and so does what a form finds. Only a press of a
 * person's gets it that far.
 */
export function openLinksOutside(tell: Tell): void {
  addEventListener('click', (event) => {
    const link = event.composedPath().find((one) => addressOf(one) !== '')
    const url = link && outside(addressOf(link))
    if (!url || event.defaultPrevented) return
    if (link instanceof Element && link.hasAttribute('download')) return
    event.preventDefault()
    if (isBeside(url)) tell('beside', { address: url.href })
    else openOutside(url)
  })
  addEventListener('submit', (event) => {
    const { target: form, submitter } = event
    if (!(form instanceof HTMLFormElement) || event.defaultPrevented) return
    const said = (name: string) =>
      submitter?.getAttribute(`form${name}`) ?? form.getAttribute(name) ?? ''
    const action = said('action')
    // Without an address it loads its own page again, whatever the page's other addresses start from.
    const url = action ? outside(action) : null
    const method = said('method').toLowerCase()
    if (!url || method === 'dialog') return
    event.preventDefault()
    // Outside, nobody could be handed what it sends.
    if (method === 'post') return console.error(`This form can't be sent to ${url.host} from here.`)
    const fields = [...new FormData(form, submitter)].map(([name, value]) => [
      name,
      typeof value === 'string' ? value : value.name,
    ])
    url.search = new URLSearchParams(fields).toString()
    openOutside(url)
  })
}
