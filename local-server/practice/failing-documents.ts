import { setTimeout as wait } from 'node:timers/promises'
import type { JsonRecord } from '../../shared/json'
import { json, refuse, type Reply } from '../../node/http/replies'
import { route } from '../../node/http/router'

/** What shall go wrong with the next changes of documents. */
interface Trouble {
  /** How many requests meet it. */
  readonly times: number
  readonly delayMs: number
  /** The status of a refusal, or 0. */
  readonly status: number
  /** The change is saved before it is refused. */
  readonly afterSaving: boolean
}

const NONE: Trouble = { times: 0, delayMs: 0, status: 0, afterSaving: false }

function readTrouble(wish: JsonRecord): Trouble {
  const number = (name: string, otherwise: number) => Number(wish[name] ?? otherwise) || 0
  return {
    times: number('times', Number.MAX_SAFE_INTEGER),
    delayMs: number('delayMs', 0),
    status: number('status', 0),
    afterSaving: wish['afterSaving'] === true,
  }
}

/** For trials of what the app does with a server that is slow, refuses, or fails halfway. */
export function openTrouble() {
  let trouble = NONE
  return {
    routes: [
      route('PUT /docs/trouble', async (call) => {
        trouble = readTrouble(await call.json())
        return json({ status: 'ok' })
      }),
    ],
    meet: async (change: () => Promise<Reply>): Promise<Reply> => {
      if (trouble.times <= 0) return change()
      const { delayMs, status, afterSaving } = trouble
      trouble = { ...trouble, times: trouble.times - 1 }
      await wait(delayMs)
      const reply = status === 0 || afterSaving ? await change() : null
      return status === 0 && reply
        ? reply
        : refuse(status, 'This was asked for by a trial.', 'trial')
    },
  }
}
