/**
 * A development server's page reloading itself. Judged on the parsed address: its text may begin
 * like the development origin and still lead elsewhere.
 */
export function isDevServerNavigation(address: string, viteDevPort: string | null): boolean {
  if (viteDevPort === null || !URL.canParse(address)) return false
  const url = new URL(address)
  return url.protocol === 'http:' && url.hostname === 'localhost' && url.port === viteDevPort
}

/** Switching account or organisation and signing out all replace the page by reloading it. */
export const isSelfReload = (address: unknown, current: unknown): boolean =>
  typeof address === 'string' && address !== '' && address === current
