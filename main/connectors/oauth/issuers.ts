/** An address without a path means the same with and without its final slash. */
const withoutRootSlash = (issuer: string) => issuer.replace(/^(https?:\/\/[^/?#]+)\/$/, '$1')

/** Whether two names mean the same login server. Half of them write the slash, the others don't. */
export const isSameIssuer = (one: string, other: string): boolean =>
  withoutRootSlash(one) === withoutRootSlash(other)
