import { join } from 'node:path'
import { asRecord, asText, type JsonRecord } from '../../shared/json'
import { readJsonFile, writeJson } from '../../node/files'
import { oneAtATime } from '../../shared/queues'
import type { Call } from '../../node/http/calls'
import { json, refuse } from '../../node/http/replies'
import { route } from '../../node/http/router'
import { organizationId } from './accounts'
import type { Account, Accounts, Organization } from './accounts'
import { isAdmin } from './directory'
import { iconAddress } from './organization-icons/icons'
import { forSignedIn } from './signed-in'
import type { Tokens } from './tokens'

/** Companies have a look from the start. */
const FIRST: JsonRecord = {
  [organizationId('nordlicht')]: { accent: '#c2571b' },
  [organizationId('harbour-market')]: { accent: '#3b6fd4' },
}

const titleOf = (look: JsonRecord, { displayName }: Organization): string | null =>
  look.sidebar_title_mode === 'none' ? null : asText(look.sidebar_title) || displayName

/** How organisations look, for everybody in them: kept in a folder. */
export function brandingRoutes(accounts: Accounts, tokens: Tokens, folder: string | null) {
  const file = folder && join(folder, 'branding.json')
  const saved = file ? readJsonFile(file) : undefined
  let looks: JsonRecord = { ...FIRST, ...asRecord(saved) }
  const inTurn = oneAtATime()
  const lookOf = ({ id }: Organization): JsonRecord => asRecord(looks[id])

  const record = (call: Call, account: Account, organization: Organization) => {
    const look = lookOf(organization)
    return {
      enabled: true,
      can_edit: isAdmin(account),
      org_name: organization.displayName,
      sidebar_title: titleOf(look, organization),
      icon_url: iconAddress(call, organization),
      appearance: look,
    }
  }
  const signedIn = forSignedIn(accounts, tokens)

  return [
    route(
      'GET /v1/organizations/branding',
      signedIn((account, call) => {
        const company = accounts.companyOf(account)
        return json(company ? record(call, account, company) : { enabled: false })
      }),
    ),
    route(
      'PUT /v1/organizations/branding/appearance',
      signedIn(async (account, call) => {
        const company = accounts.companyOf(account)
        if (!company || !isAdmin(account)) return refuse(403, '')
        const changes = await call.json()
        looks = { ...looks, [company.id]: { ...lookOf(company), ...changes } }
        if (file) await inTurn(() => writeJson(file, looks))
        return json(record(call, account, company))
      }),
    ),
  ]
}
