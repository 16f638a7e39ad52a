/**
 * The hosted service's key, which the app hands over after every start. It is held in memory alone.
 */
export interface HostedCredential {
  readonly value: () => string
  readonly organizationId: () => string | null
  readonly set: (value: string, organizationId: string | null) => void
}

export function holdHostedCredential(): HostedCredential {
  let held = ''
  let organization: string | null = null
  return {
    value: () => held,
    organizationId: () => organization,
    set(value, organizationId) {
      held = value
      organization = organizationId
    },
  }
}
