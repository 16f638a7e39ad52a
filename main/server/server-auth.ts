import { randomBytes } from 'node:crypto'
import { type LaunchHandOff, WINDOW_PROOF_HEADER } from '../../shared/server-launch'

/** Made for each launch and never stored. The page holds neither value: this process adds them. */
export type ServerCredentials = Pick<LaunchHandOff, 'authToken' | 'windowProof'>

let published: ServerCredentials | null = null

export function newServerCredentials(): ServerCredentials {
  const value = () => randomBytes(32).toString('hex')
  return { authToken: value(), windowProof: value() }
}

/** Only for a server that has proved the app secret: from now on requests carry the values. */
export function publishServerCredentials(values: ServerCredentials): void {
  published = values
}

export function clearServerCredentials(): void {
  published = null
}

export const getServerAuthToken = (): string | null => published?.authToken ?? null
export const getWindowProof = (): string | null => published?.windowProof ?? null

/** What this process's own requests to the server carry. */
export function authHeader(): Readonly<Record<string, string>> {
  if (!published) return {}
  return {
    Authorization: `Bearer ${published.authToken}`,
    [WINDOW_PROOF_HEADER]: published.windowProof,
  }
}

const NAMES_TOKEN = /^\s*(?:export\s*)?(?<quote>['"]?)BRISEL_AUTH_TOKEN\k<quote>\s*$/i

/** The account's dotenv as the page may see it. Older servers wrote their token there. */
export function envForRenderer(
  variables: ReadonlyMap<string, string>,
): Readonly<Record<string, string>> {
  return Object.fromEntries([...variables].filter(([key]) => !NAMES_TOKEN.test(key)))
}
