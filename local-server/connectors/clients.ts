/** What this server is to the services that people connect. */
import { systemFetch } from '../../node/system-fetch'
import { asText, isRecord } from '../../shared/json'

export type Environment = Readonly<Record<string, string | undefined>>

/** The client values come from the app. A trial needs none: its one service takes any. */
export function clientOf(engine: string, origin: string, env: Environment) {
  const name = engine.replace(/_4$/, '').toUpperCase()
  const id = env[`${name}_CLIENT_ID`] || (origin && 'practice')
  return id
    ? {
        client_id: id,
        client_secret: env[`${name}_CLIENT_SECRET`] ?? '',
        picker_api_key: env.GOOGLE_PICKER_API_KEY || (origin && 'practice'),
      }
    : null
}

/** Whose account a token opens. Null where nobody can be named. */
export async function accountOf(origin: string, token: unknown): Promise<string | null> {
  const answer = await systemFetch(`${origin}/oauth2/v1/userinfo`, {
    headers: { Authorization: `Bearer ${asText(token)}` },
  }).catch(() => null)
  const person: unknown = answer?.ok ? await answer.json() : null
  return isRecord(person) ? asText(person.email) : null
}
