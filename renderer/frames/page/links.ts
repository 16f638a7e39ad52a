/** They stay in the page: one runs there, the others are made there. */
const OWN_SCHEMES: readonly string[] = ['javascript:', 'blob:', 'data:']

/**
 * The page's frame shows no other site, and would be blank after a press on a link that leads to one.
 * Such a link opens outside, as if it said so itself. Only a press of a person's gets it that far.
 */
export function openLinksOutside(): void {
  addEventListener('click', (event) => {
    const link = event
      .composedPath()
      .find((one) => one instanceof HTMLAnchorElement || one instanceof HTMLAreaElement)
    if (!link?.href || event.defaultPrevented || link.hasAttribute('download')) return
    if (link.origin === location.origin || OWN_SCHEMES.includes(link.protocol)) return
    event.preventDefault()
    open(link.href, '_blank', 'noopener')
  })
}
