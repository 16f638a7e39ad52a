/** What may leave the app: web pages, and mail links, which only open a draft. */
const EXTERNAL_SCHEMES: readonly string[] = ['https:', 'http:', 'mailto:']

/** The address to hand to the system's browser, or null when it must not be opened. */
export function normalizeExternalBrowserUrl(value: unknown): string | null {
  if (typeof value !== 'string' || !URL.canParse(value)) return null
  const url = new URL(value)
  return EXTERNAL_SCHEMES.includes(url.protocol) ? url.href : null
}
