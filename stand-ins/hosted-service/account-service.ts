import { json, refuse } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Accounts } from './accounts'
import { forSignedIn } from './signed-in'
import type { Tokens } from './tokens'
import type { Trial } from './trial'

const FREE_MODELS = ['verdile_ruv', 'verdile_kai']

/** What an account may do, its keys, and the gateway to the hosted models. */
export function accountServiceRoutes(accounts: Accounts, tokens: Tokens, trial: Trial) {
  const signedIn = forSignedIn(accounts, tokens)

  return [
    route(
      'GET /v1/authenticate',
      signedIn((account) => {
        const organization = accounts
          .organizationsOf(account)
          .find(({ id }) => id === account.activeOrganization)
        const entitled = !trial.wishes().unpaid.includes(account.activeOrganization)
        return json({
          user: { id: account.id, email: account.email },
          organization: organization ?? null,
          entitlements: {
            permissions: { agents: { use: entitled }, api_keys: { create: entitled } },
            allocations: { deploy_agents: entitled ? 1 : 0 },
          },
        })
      }),
    ),
    route(
      'GET /v1/api-keys',
      signedIn(() => json({ results: [], next: null })),
    ),
    route(
      'DELETE /v1/api-keys/{prefix}',
      signedIn(() => refuse(404, 'There is no such key.')),
    ),
    route(
      'GET /v1/models',
      signedIn(() => json({ data: FREE_MODELS.map((id) => ({ id })) })),
    ),
    // The local server plays scenes instead of asking here. A key can be tried all the same.
    route(
      'POST /v1/chat/completions',
      signedIn(() =>
        json({ choices: [{ index: 0, message: { role: 'assistant', content: 'Here.' } }] }),
      ),
    ),
  ]
}
