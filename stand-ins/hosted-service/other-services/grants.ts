import { createHash, randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { asList, isRecord } from '../../../shared/json'
import { readJsonFile, writeJson } from '../../../node/files'
import { oneAtATime } from '../../../shared/queues'

/** What a person allowed an app, with the one refresh token that is still good. */
interface Grant {
  readonly email: string
  readonly service: string
  readonly refreshToken: string
  /** Tokens that were exchanged. One that comes back was stolen, and ends the grant. */
  readonly spent: readonly string[]
}

export interface Grants {
  readonly open: (email: string, service: string) => Promise<string>
  /** Exchanges a refresh token for a new one. */
  readonly renew: (refreshToken: string) => Promise<(Grant & { readonly next: string }) | null>
  readonly end: (refreshToken: string) => Promise<void>
}

const newToken = () => randomBytes(24).toString('base64url')
const digest = (token: string) => createHash('sha256').update(token).digest('base64url')

/** They outlast the program, as those of a real service would. */
export function openGrants(folder: string | null): Grants {
  const path = folder && join(folder, 'grants.json')
  const inTurn = oneAtATime()
  let grants = asList(path && readJsonFile(path)).filter(isRecord) as unknown as readonly Grant[]
  const set = async (next: readonly Grant[]) => {
    grants = next
    if (path) await inTurn(() => writeJson(path, grants))
  }
  return {
    async open(email, service) {
      const token = newToken()
      await set([...grants, { email, service, refreshToken: digest(token), spent: [] }])
      return token
    },
    async renew(token) {
      const given = digest(token)
      const grant = grants.find(({ refreshToken }) => refreshToken === given)
      if (!grant) {
        await set(grants.filter(({ spent }) => !spent.includes(given)))
        return null
      }
      const next = newToken()
      const spent = [...grant.spent, given].slice(-20)
      const renewed = { ...grant, refreshToken: digest(next), spent }
      await set(grants.map((other) => (other === grant ? renewed : other)))
      return { ...renewed, next }
    },
    end: (token) => set(grants.filter(({ refreshToken }) => refreshToken !== digest(token))),
  }
}
