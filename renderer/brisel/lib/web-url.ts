/** A web address, http or https with a host. Null for anything else. */
export function parseWebUrl(value: unknown): URL | null {
  if (typeof value !== 'string' || !URL.canParse(value)) return null
  const url = new URL(value)
  return ['http:', 'https:'].includes(url.protocol) && url.hostname !== '' ? url : null
}

/** The name by which people know a site: its host without the "www.". */
export const siteName = ({ hostname }: URL): string => hostname.replace(/^www\./, '')
