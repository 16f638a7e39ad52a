import { setTimeout as wait } from 'node:timers/promises'
import { asList, asText, isRecord, type JsonRecord } from '../../shared/json'
import { json, refuse } from '../../node/http/replies'
import type { Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'

/** How the service should behave, so that tests can see what the app makes of it. */
export interface Wishes {
  readonly delayMs: number
  readonly tokenLifetimeS: number
  /** The status with which paths that hold the text are refused. */
  readonly refuse: { readonly path: string; readonly status: number } | null
  /** Connections are cut, as if the service were gone. */
  readonly away: boolean
  /** The organisations whose members may not use the agent. */
  readonly unpaid: readonly string[]
  /** The e-mail addresses of those whose membership in companies has ended. */
  readonly left: readonly string[]
  /** The names of projects that all colleagues of their owners may read. */
  readonly openProjects: readonly string[]
}

export interface Trial {
  readonly wishes: () => Wishes
  /** Waits, refuses or cuts off as wished; null lets the request pass. */
  readonly meet: (path: string) => Promise<Reply | 'cut' | null>
  readonly routes: ReturnType<typeof route>[]
}

const WELL: Wishes = {
  delayMs: 0,
  tokenLifetimeS: 300,
  refuse: null,
  away: false,
  unpaid: [],
  left: [],
  openProjects: [],
}
export const TRIAL_PATH = '/trial'

export function openTrial(): Trial {
  let wishes = WELL
  return {
    wishes: () => wishes,
    async meet(path) {
      const { delayMs, away, refuse: refusal } = wishes
      if (away) return 'cut'
      if (delayMs > 0) await wait(delayMs)
      return refusal && path.includes(refusal.path)
        ? refuse(refusal.status, 'Refused, as the trial wished.')
        : null
    },
    routes: [
      // What is not named goes back to normal, so that no test inherits another one's wishes.
      route(`PUT ${TRIAL_PATH}`, async (call) => {
        wishes = read(await call.json())
        return json(wishes)
      }),
    ],
  }
}

const read = ({ refuse: refusal, ...wishes }: JsonRecord): Wishes => ({
  delayMs: Number(wishes.delayMs) || WELL.delayMs,
  tokenLifetimeS: Number(wishes.tokenLifetimeS) || WELL.tokenLifetimeS,
  refuse: isRecord(refusal)
    ? { path: asText(refusal.path), status: Number(refusal.status) || 500 }
    : null,
  away: wishes.away === true,
  unpaid: asList(wishes.unpaid).map(asText),
  left: asList(wishes.left).map(asText),
  openProjects: asList(wishes.openProjects).map(asText),
})
