import { setTimeout as wait } from 'node:timers/promises'
import type { SupportedLocale } from '../../../../shared/i18n/locales'
import { noticeIn } from '../../../agent/texts/texts'
import type { Heard } from '../../../models/answer'
import { ProviderError } from '../../../models/model'
import type { ModelRequest } from '../../../models/model'
import { MOST_PAUSES, pauseAfter } from '../../../models/patience'
import { excessesIn } from '../../../models/refusals'
import { TurnFailure } from '../../../workbench/turn'
import type { Turn } from '../../../workbench/turn'
import { hear } from './hear'
import type { Talk } from './talk'

/** Asks again, and with less, where a provider is overloaded or a model has little room. */
export async function askPatiently(
  request: Omit<ModelRequest, 'messages'>,
  talk: Talk,
  turn: Turn,
  locale: SupportedLocale,
): Promise<Heard> {
  for (let attempt = 1; ;) {
    const messages = talk.messages()
    const system = `${request.system}\n\n${talk.toldOfRest()}`.trim()
    try {
      return await hear({ ...request, system, messages }, turn)
    } catch (error) {
      turn.signal.throwIfAborted()
      if (!(error instanceof ProviderError)) throw error
      const refused = excessesIn(error, request.model)
      const less = talk.doWithout(refused, system.length + JSON.stringify(request.tools).length)
      if (less) {
        const text = less.notice && noticeIn(locale, less.notice, [refused.refusal.trim()])
        // The room of a model stays the same, and so does what is told of it.
        if (text && !turn.earlier().some((event) => event.text === text)) {
          turn.tell({ type: 'session', text, data: { command: 'room' } })
        }
        continue
      }
      if (refused.excesses.includes('room')) {
        throw new TurnFailure('context_too_long', 'The model has too little room for this task.')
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
