/** Switching account or organisation and signing out all replace the page by reloading it. */
export const isSelfReload = (address: unknown, current: unknown): boolean =>
  typeof address === 'string' && address !== '' && address === current
