/*
 * Serves company icons from images inlined into the code and kept in one map by organization name.
 * The signed-in listing pairs an organization's id with the address that iconAddress builds, and
 * the second route answers that address with the bytes, without asking for a sign-in. A name that
 * the map lacks gives a null address, drops out of the listing and is not found when fetched.
 */
import { createHash } from 'node:crypto'
import { hostedServiceUrl } from '../../../shared/hosted/hosted-services'
import type { Call } from '../../../node/http/calls'
import { json, notFound } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Accounts, Organization } from '../accounts'
import { forSignedIn } from '../signed-in'
import type { Tokens } from '../tokens'
import harbourMarket from './harbour-market.png?inline'
import nordlicht from './nordlicht.png?inline'

const bytesOf = (dataUri: string) => Buffer.from(dataUri.split(',')[1] ?? '', 'base64')

const ICONS = new Map([
  ['nordlicht', bytesOf(nordlicht)],
  ['harbour-market', bytesOf(harbourMarket)],
])

/**
 * Twelve hex digits of the content's SHA-256. A changed picture gets a new address, so a copy
 * cached under the old one is not reused.
 */
const versionOf = (icon: Buffer) => createHash('sha256').update(icon).digest('hex').slice(0, 12)

/** Companies have an icon. Apps take it only from the identity service, and only by https. */
export function iconAddress({ headers }: Call, { name }: Organization): string | null {
  const icon = ICONS.get(name)
  const service = hostedServiceUrl('auth', `https://${headers.host}`)
  return icon ? `${service}/organization-icons/${name}.png?v=${versionOf(icon)}` : null
}

export const organizationIconRoutes = (accounts: Accounts, tokens: Tokens) => [
  route(
    'GET /v1/organizations/icons',
    forSignedIn(
      accounts,
      tokens,
    )((account, call) => {
      const organizations = accounts.organizationsOf(account)
      const orgs = organizations.map((organization) => ({
        id: organization.id,
        iconUrl: iconAddress(call, organization),
      }))
      return json({ orgs: orgs.filter(({ iconUrl }) => iconUrl !== null) })
    }),
  ),
  route('GET /organization-icons/{file}', ({ params: { file = '' } }) => {
    // The version in the query plays no part in the lookup.
    const body = ICONS.get(file.replace(/\.png$/, ''))
    return body ? { kind: 'bytes', body, type: 'image/png' } : notFound('This icon')
  }),
]
