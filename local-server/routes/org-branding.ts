import { json } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { HostedPages } from '../publishing/hosted-pages'
import type { Stores } from '../stores'

const AT = '/v1/organizations/branding'

/** The hosted service keeps how an organisation looks. The agent hears of it by what the page asks and saves. */
export const orgBrandingRoutes = (service: HostedPages, { brand }: Stores) => [
  route('GET /org-branding', async (call) => {
    const answer = await service.ask(call, 'GET', AT)
    // Who is signed out has no organisation. Otherwise nothing is known, and the app keeps what it had.
    if (!answer.ok && answer.status !== 401) return json({ reachable: false })
    const branding = answer.ok ? answer.body : { enabled: false }
    brand.set(branding)
    return json(branding)
  }),
  route('PUT /org-branding/appearance', async (call) => {
    const answer = await service.ask(call, 'PUT', `${AT}/appearance`, await call.json())
    if (!answer.ok) return answer.reply
    brand.set(answer.body)
    return json(answer.body)
  }),
]
