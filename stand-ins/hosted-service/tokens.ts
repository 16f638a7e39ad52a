import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { isFields, text } from '../http/calls'
import type { Account, Organization } from './accounts'

/** Access tokens carry what the app reads of them, and are good until they expire. */
export interface Tokens {
  readonly issue: (
    account: Account,
    organization: Organization | undefined,
    lifetimeS: number,
  ) => string
  /** The account that a request's bearer token names, or null. */
  readonly accountOf: (authorization: string | undefined) => string | null
}

export function openTokens(): Tokens {
  const key = randomBytes(32)
  const sign = (content: string) => createHmac('sha256', key).update(content).digest('base64url')

  return {
    issue(account, organization, lifetimeS) {
      const now = Math.floor(Date.now() / 1000)
      const claims = {
        sub: account.id,
        email: account.email,
        name: account.name,
        preferred_username: account.email,
        iat: now,
        exp: now + lifetimeS,
        ...(organization
          ? { active_organization: { id: organization.id, name: organization.name } }
          : {}),
      }
      const content = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`
      return `${content}.${sign(content)}`
    },
    accountOf(authorization = '') {
      const [, head, body = '', signature = ''] =
        /^Bearer ([\w-]+)\.([\w-]+)\.([\w-]+)$/.exec(authorization) ?? []
      const expected = Buffer.from(sign(`${head}.${body}`))
      const given = Buffer.from(signature)
      if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null
      const claims: unknown = JSON.parse(Buffer.from(body, 'base64url').toString())
      const valid = isFields(claims) && Number(claims.exp) * 1000 > Date.now()
      return valid ? text(claims.sub) : null
    },
  }
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
