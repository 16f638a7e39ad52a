import type { JsonRecord } from '../../shared/json'
import type { Call } from '../../node/http/calls'
import { json, notFound } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { HostedPages } from '../publishing/hosted-pages'
import type { HostedCredential } from '../store/hosted-credential'

const DAY_MS = 86_400_000
const HOUR_MS = 3_600_000

/** A practice account costs nothing: it is as it was on the first day. */
const usage = () => ({
  reachable: true,
  isBillingOwner: true,
  plan: { tier: 'free', status: 'active', renewsAt: null, windows: [] },
  freeTokens: {
    limit: 1_000_000,
    remaining: 1_000_000,
    resetsAt: new Date(Date.now() + 5 * HOUR_MS).toISOString(),
  },
  balance: { usd: 0, alert: null, canConsume: true },
  autoTopUp: { enabled: false },
  creditSpend: {
    usd: 0,
    periodStart: new Date(Date.now() - 14 * DAY_MS).toISOString(),
    periodEnd: new Date(Date.now() + 16 * DAY_MS).toISOString(),
  },
})

/** What the local server passes on from the hosted service. */
export function hostedAccountRoutes(hosted: HostedCredential, service: HostedPages) {
  let deletion: object | null = null
  const iconsFor = async (call: Call): Promise<JsonRecord> => {
    const answer = await service.ask(call, 'GET', '/v1/organizations/icons')
    return answer.ok ? answer.body : { reachable: false }
  }
  return [
    // Without an account the app hears of a service out of reach, as it would of the real one.
    route('GET /hub/usage', ({ headers }) =>
      // A hosted page's own requests tell who is there.
      json(hosted.value() || headers['x-verdile-authorization'] ? usage() : { reachable: false }),
    ),
    route('GET /hub/deletion-request', () => (deletion ? json(deletion) : notFound('A request'))),
    route('POST /hub/deletion-request', () => {
      const requestedAt = new Date().toISOString()
      const deleteBy = new Date(Date.now() + 30 * DAY_MS).toISOString()
      deletion = { requestedAt, deleteBy }
      return json(deletion)
    }),
    route('GET /hub/org-icons', async (call) => json(await iconsFor(call))),
  ]
}
