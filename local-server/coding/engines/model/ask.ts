import { setTimeout as wait } from 'node:timers/promises'
import { ProviderError } from '../../../models/model'
import type { ModelRequest } from '../../../models/model'
import { TurnFailure } from '../../../workbench/turn'
import type { Turn } from '../../../workbench/turn'
import { hear } from './hear'
import type { Heard } from './hear'
import type { Talk } from './talk'

const MOST_TRIES = 3
const FIRST_WAIT_MS = 2000
const TOO_LONG =
  /context|too[ _]?(long|large|many tokens)|token count|exceeds the maximum|HTTP 413/i

/** Asks again, and with less, where a provider is overloaded or a model has little room. */
export async function askPatiently(
  request: Omit<ModelRequest, 'messages'>,
  talk: Talk,
  turn: Turn,
): Promise<Heard> {
  const isPlan = turn.session().task_mode === 'plan'
  for (let attempt = 1; ;) {
    try {
      return await hear({ ...request, messages: talk.messages() }, turn, isPlan)
    } catch (error) {
      turn.signal.throwIfAborted()
      if (!(error instanceof ProviderError)) throw error
      if (TOO_LONG.test(error.message)) {
        if (talk.shorten()) continue
        throw new TurnFailure('context_too_long', 'The model has too little room for this task.')
      }
      const isPassing = ['provider_overloaded', 'rate_limited'].includes(error.code)
      if (!isPassing || attempt === MOST_TRIES) throw failureOf(error)
      turn.tell({ type: 'error', text: `${error.message} ${attempt}/${MOST_TRIES - 1}` })
      await wait(FIRST_WAIT_MS * 2 ** (attempt - 1), undefined, { signal: turn.signal })
      attempt += 1
    }
  }
}

const failureOf = ({ code, message }: ProviderError) =>
  new TurnFailure(code === 'model_not_found' ? 'model_unavailable' : code, message)
