/**
 * For whom this page was opened, as it found out before it drew anything. All tabs share one storage,
 * and another one may have moved on since.
 */
export const LAST_ACCOUNT_KEY = 'vekko.lastAccount'
export const LAST_ORGANIZATION_KEY = 'vekko.lastOrganization'

const owners = new Map<string, string>()

export function noteOwner(key: string, id: string): void {
  if (!owners.has(key)) owners.set(key, id)
}

export const ownerOf = (key: string): string | null => owners.get(key) ?? null
