import { list, text } from '../http/calls'
import type { Call } from '../http/calls'
import { json, refuse } from '../http/replies'
import type { EventChannel, Reply } from '../http/replies'
import { route } from '../http/router'
import type { Account, Accounts } from './accounts'
import type { Tokens } from './tokens'
import type { Trial } from './trial'

const FREE_MODEL = 'verdile_ruv'

/** What an account may do, its keys, and the gateway to the hosted models. */
export function accountServiceRoutes(accounts: Accounts, tokens: Tokens, trial: Trial) {
  const signedIn =
    (act: (account: Account, call: Call) => Reply | Promise<Reply>) => (call: Call) => {
      const account = accounts.get(tokens.accountOf(call.headers.authorization) ?? '')
      return account ? act(account, call) : refuse(401, 'The access token is not valid.')
    }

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
      signedIn(() => json({ data: [{ id: FREE_MODEL }] })),
    ),
    route(
      'POST /v1/chat/completions',
      signedIn(async (account, call) => {
        const body = await call.json()
        const answer = answerTo(account, list(body.messages).length)
        return body.stream === true
          ? { kind: 'events', open: (channel) => speak(channel, answer) }
          : json({ choices: [{ index: 0, message: { role: 'assistant', content: answer } }] })
      }),
    ),
  ]
}

const answerTo = ({ name }: Account, messages: number) =>
  `Hello ${name.split(' ')[0]}. Your message came through the hosted gateway, with ${messages} messages of context. There is no model behind it on this machine, so this is all that it can say.\n\nThe scenes still play: send \`/scenario\` for the list.`

/** A word at a time, in the frames of the chat-completions protocol. */
function speak(channel: EventChannel, answer: string) {
  const words = answer.match(/\s*\S+/g) ?? []
  const timer = setInterval(() => {
    const word = words.shift()
    const delta = word === undefined ? {} : { content: text(word) }
    const reason = word === undefined ? 'stop' : null
    channel.send({ choices: [{ index: 0, delta, finish_reason: reason }] })
    if (word !== undefined) return
    clearInterval(timer)
    channel.end()
  }, 12)
  return () => clearInterval(timer)
}
