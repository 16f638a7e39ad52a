import { createHmac, randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { asRecord, asText, isRecord, type JsonRecord, parseJson } from '../../shared/json'
import { orIfMissing, writeWhole } from '../../node/files'
import { isSameSecret } from '../../node/same-secret'
import type { Account, Organization } from './accounts'

const KEY_BYTES = 32

/** Access tokens carry what the app reads of them, and are good until they expire. */
export interface Tokens {
  readonly issue: (
    account: Account,
    organization: Organization | undefined,
    lifetimeS: number,
  ) => string
  /** Tells a page who signed in, in answer to its own request. */
  readonly identify: (account: Account, nonce: string) => string
  /** The account that a request's bearer token names, or null. */
  readonly accountOf: (authorization: string | undefined) => string | null
  readonly organizationOf: (authorization: string | undefined) => string | null
}

/** The same one after each start: whoever works on meanwhile needs no new sign-in. */
export async function keptKey(folder: string): Promise<Buffer> {
  const file = join(folder, 'token-key')
  const known = await orIfMissing(readFile(file), null)
  if (known?.length === KEY_BYTES) return known
  const key = randomBytes(KEY_BYTES)
  await writeWhole(file, key, 0o600)
  return key
}

export function openTokens(key: Buffer = randomBytes(KEY_BYTES)): Tokens {
  const sign = (content: string) => createHmac('sha256', key).update(content).digest('base64url')
  const signed = (claims: object) => {
    const content = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`
    return `${content}.${sign(content)}`
  }
  const claimsOf = (authorization = ''): JsonRecord | null => {
    const [, head, body = '', signature = ''] =
      /^Bearer ([\w-]+)\.([\w-]+)\.([\w-]+)$/.exec(authorization) ?? []
    if (!isSameSecret(signature, sign(`${head}.${body}`))) return null
    const claims = asRecord(parseJson(Buffer.from(body, 'base64url').toString()))
    return Number(claims.exp) * 1000 > Date.now() ? claims : null
  }

  return {
    issue(account, organization, lifetimeS) {
      const now = Math.floor(Date.now() / 1000)
      const active = organization && {
        id: organization.id,
        name: organization.name,
        displayName: organization.displayName,
      }
      return signed({
        sub: account.id,
        email: account.email,
        name: account.name,
        preferred_username: account.email,
        iat: now,
        exp: now + lifetimeS,
        // The desktop reads one name of it, pages the other.
        ...(active && { active_organization: active, activate_organization: active }),
      })
    },
    identify: ({ id }, nonce) => signed({ sub: id, nonce }),
    accountOf: (authorization) => asText(claimsOf(authorization)?.sub) || null,
    organizationOf(authorization) {
      const active = claimsOf(authorization)?.activate_organization
      return isRecord(active) ? asText(active.id) : null
    },
  }
}

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
