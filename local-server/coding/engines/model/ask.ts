import { setTimeout as wait } from 'node:timers/promises'
import { asText } from '../../../../shared/json'
import { ProviderError } from '../../../models/model'
import type { ModelRequest } from '../../../models/model'
import { MOST_PAUSES, pauseAfter } from '../../../models/patience'
import { ABOUT_PICTURES } from '../../../models/pictures'
import { TOO_MUCH } from '../../../models/refusals'
import { TurnFailure } from '../../../workbench/turn'
import type { Turn } from '../../../workbench/turn'
import { hear } from './hear'
import type { Heard } from './hear'
import type { Talk } from './talk'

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
      if (TOO_MUCH.test(`${error.message} ${asText(error.more.provider_code)}`)) {
        if (talk.shorten()) continue
        throw new TurnFailure('context_too_long', 'The model has too little room for this task.')
      }
      // Who asks too often is told the model's name, and that can speak of vision.
      const isBlind = error.code !== 'rate_limited' && ABOUT_PICTURES.test(error.message)
      if (isBlind && talk.leaveOutPictures()) {
        turn.tell({ type: 'error', text: error.message })
        continue
      }
      const pause = pauseAfter(error, attempt)
      if (pause === null) throw failureOf(error)
      turn.tell({ type: 'error', text: `${error.message} ${attempt}/${MOST_PAUSES}` })
      await wait(pause, undefined, { signal: turn.signal })
      attempt += 1
    }
  }
}

const failureOf = ({ code, message }: ProviderError) =>
  new TurnFailure(code === 'model_not_found' ? 'model_unavailable' : code, message)
