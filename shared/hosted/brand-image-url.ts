/** Brand images come from the identity service alone, whoever names another address for one. */
export function trustedAuthImageUrl(value: unknown, authHost: string | null): string | null {
  if (typeof value !== 'string' || !authHost || !URL.canParse(value)) return null
  const url = new URL(value)
  const isTrusted =
    url.protocol === 'https:' &&
    url.username === '' &&
    url.password === '' &&
    url.host.toLowerCase() === authHost.toLowerCase()
  return isTrusted ? url.href : null
}
