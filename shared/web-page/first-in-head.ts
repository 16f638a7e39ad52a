/** Puts something before all else that a page's head holds. */
export function putFirstInHead(html: string, markup: string): string {
  // Ahead of the first line, a page would be drawn as in the oldest browsers.
  const head = /<head(?:\s[^<>]*)?>/i.exec(html) ?? /<(?:html|!doctype)[^<>]*>/i.exec(html)
  const at = head ? head.index + head[0].length : 0
  return html.slice(0, at) + markup + html.slice(at)
}
