const HTML = 'text/html; charset=utf-8'
const XHTML = 'application/xhtml+xml; charset=utf-8'
const XML = 'application/xml; charset=utf-8'

const TYPES: ReadonlyMap<string, string> = new Map([
  ['atom', XML],
  ['ehtml', HTML],
  ['htm', HTML],
  ['html', HTML],
  ['rss', XML],
  ['shtm', HTML],
  ['shtml', HTML],
  ['svg', 'image/svg+xml; charset=utf-8'],
  ['xbl', XML],
  ['xht', XHTML],
  ['xhtm', XHTML],
  ['xhtml', XHTML],
  ['xml', XML],
  ['xsd', XML],
])

/** As a browser wants to have it called. Undefined for a file in which it runs no scripts. */
export const browserPageType = (path: string): string | undefined =>
  TYPES.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase())
