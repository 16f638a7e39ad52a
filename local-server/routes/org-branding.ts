import { json } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { HostedPages } from '../publishing/hosted-pages'

const AT = '/v1/organizations/branding'

/** The hosted service keeps how an organisation looks. This server only passes it on. */
export const orgBrandingRoutes = (service: HostedPages) => [
  route('GET /org-branding', async (call) => {
    const answer = await service.ask(call, 'GET', AT)
    if (answer.ok) return json(answer.body)
    // Who is signed out has no organisation. Otherwise nothing is known, and the app keeps what it had.
    return json(answer.status === 401 ? { enabled: false } : { reachable: false })
  }),
  route('PUT /org-branding/appearance', (call) => service.pass(call, 'PUT', `${AT}/appearance`)),
]
