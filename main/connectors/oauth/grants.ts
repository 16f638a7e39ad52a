import { diagnostic } from '../../../shared/diagnostics'
import {
  deleteConnectorRefreshToken,
  getConnectorRefreshToken,
  setConnectorRefreshToken,
} from '../../keychain/keychain-service'
import { openQueues } from '../../../shared/queues'

/**
 * The refresh tokens of connected accounts. A renewal replaces one, a new sign-in too, and a
 * disconnect removes it. They change it in turn, and a renewal that comes late changes nothing: it
 * would put the token of a grant that has ended in the place of a living one.
 */
interface TokenStore {
  readonly get: (engine: string, account: string) => Promise<string | null>
  readonly set: (engine: string, account: string, token: string) => Promise<void>
  readonly remove: (engine: string, account: string) => Promise<void>
}
const keychain: TokenStore = {
  get: getConnectorRefreshToken,
  set: setConnectorRefreshToken,
  remove: deleteConnectorRefreshToken,
}

export interface Grant {
  readonly token: string
  /** Whether neither a sign-in nor a disconnect has ended it. */
  readonly isCurrent: () => boolean
}

export interface Grants {
  /** Null where there is none. Rejects where the keychain cannot say. */
  readonly read: (engine: string, account: string) => Promise<Grant | null>
  /** Puts the token of a new sign-in in the place of the old one; null removes it. Answers the old. */
  readonly replace: (
    engine: string,
    account: string,
    token: string | null,
  ) => Promise<string | null>
  /** Keeps what a renewal brought, unless its grant has ended. */
  readonly renew: (engine: string, account: string, grant: Grant, token: string) => Promise<void>
}

export function openGrants(store: TokenStore = keychain): Grants {
  const turns = openQueues()
  const endings = new Map<string, number>()
  /** What neither the keychain nor its stand-in would take: the old one is spent already. */
  const unsaved = new Map<string, string>()

  async function save(engine: string, account: string, token: string): Promise<void> {
    const key = keyOf(engine, account)
    try {
      await store.set(engine, account, token)
      unsaved.delete(key)
    } catch (error) {
      unsaved.set(key, token)
      const event = 'token_refresh_could_not_store_refresh_token_keeping_it_in_memory'
      diagnostic('main.token-refresh', 'ERROR', event, error)
    }
  }

  async function current(engine: string, account: string): Promise<string | null> {
    const held = unsaved.get(keyOf(engine, account))
    if (held === undefined) return store.get(engine, account)
    await save(engine, account, held)
    return held
  }

  return {
    read(engine, account) {
      const key = keyOf(engine, account)
      return turns.take(key, async () => {
        const ending = endings.get(key)
        const token = await current(engine, account)
        return token ? { token, isCurrent: () => endings.get(key) === ending } : null
      })
    },
    replace(engine, account, token) {
      const key = keyOf(engine, account)
      return turns.take(key, async () => {
        const before = unsaved.get(key) ?? (await store.get(engine, account).catch(() => null))
        if (token === null) await store.remove(engine, account)
        else await store.set(engine, account, token)
        unsaved.delete(key)
        endings.set(key, (endings.get(key) ?? 0) + 1)
        return before
      })
    },
    renew: (engine, account, grant, token) =>
      turns.take(keyOf(engine, account), async () => {
        if (grant.isCurrent()) await save(engine, account, token)
      }),
  }
}

/** Names an account of a service. Two connections of one account share its grant. */
export const keyOf = (engine: string, account: string): string => `${engine}:${account}`

export const grants = openGrants()
