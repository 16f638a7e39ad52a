/** Where the app runs, as far as analytics asks: this browser, the build, the organisation at work. */
import { isRecord, textOrNull } from '../../../../shared/json'
import { BASE } from '../../../lib/local-server'
import { onOrganizationChange } from '../../../lib/organization/organizationChanges'
import { pause } from '../../../lib/pause'
import { readStored, removeStored, writeStored } from '../../../lib/storage'
import { host, onVerdileCredentialChanged } from '../../../platform/host'

const BUILD_KIND_RETRIES_MS = [250, 1000, 3000]
const ORGANIZATION_LIFE_MS = 300_000
const DEVICE_KEY = 'brisel_device_id'

/** Stands for a person who is not signed in. */
export function createDeviceId(): { readonly get: () => string; readonly forget: () => void } {
  let id: string | null = null
  return {
    get() {
      id ??= readStored(DEVICE_KEY)
      if (!id) {
        id = randomId()
        writeStored(DEVICE_KEY, id)
      }
      return id
    },
    forget() {
      id = null
      removeStored(DEVICE_KEY)
    },
  }
}

/** A page of an unsafe origin has no random ids. */
const randomId = (): string =>
  'randomUUID' in crypto
    ? crypto.randomUUID()
    : `dev-${Date.now()}-${Math.round(Math.random() * 1_000_000_000)}`

/** Null in a web page, and where the desktop does not tell. */
export function createBuildKind(isDesktop: boolean): () => Promise<string | null> {
  let known: string | null | undefined = isDesktop ? undefined : null
  let pending: Promise<string | null> | null = null
  const look = async (): Promise<string | null> => {
    for (const wait of [...BUILD_KIND_RETRIES_MS, null]) {
      try {
        known = (await host.getVersionInfo()).buildKind
        return known
      } catch {
        if (wait !== null) await pause(wait)
      }
    }
    return null
  }
  return async () => {
    if (known !== undefined) return known
    pending ??= look().finally(() => {
      pending = null
    })
    return pending
  }
}

/** The organisation whose credential the local server works with, which may not be the token's. */
export function createActingOrganization(): () => Promise<string | null> {
  let id: string | null = null
  let until = 0
  /** Grows with each change, so that an answer from before it is not kept. */
  let generation = 0
  const forget = (): void => {
    until = 0
    generation += 1
  }
  onOrganizationChange(forget)
  let isListening = false
  return async () => {
    if (!isListening) onVerdileCredentialChanged(forget)
    isListening = true
    if (Date.now() < until) return id
    const asked = generation
    try {
      const url = `${BASE}/runtime-credential/quorl/organization`
      const response = await fetch(url, { signal: AbortSignal.timeout(3000) })
      if (!response.ok) return null
      const answer: unknown = await response.json()
      const found = isRecord(answer) ? textOrNull(answer.organizationId) : null
      if (asked === generation) {
        id = found
        until = Date.now() + ORGANIZATION_LIFE_MS
      }
      return found
    } catch {
      return null
    }
  }
}
