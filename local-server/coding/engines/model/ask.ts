import { setTimeout as wait } from 'node:timers/promises'
import type { SupportedLocale } from '../../../../shared/i18n/locales'
import type { Stage } from '../../../agent/agent'
import { askPatiently } from '../../../agent/model/ask'
import type { Asker } from '../../../agent/model/ask'
import { toldOfRest } from '../../../agent/model/brief'
import type { Brief } from '../../../agent/model/brief'
import { noticeIn } from '../../../agent/texts/texts'
import type { Heard } from '../../../models/answer'
import { ProviderError } from '../../../models/model'
import { MOST_PAUSES } from '../../../models/patience'
import { excessesIn } from '../../../models/refusals'
import { TurnFailure } from '../../../workbench/turn'
import type { Turn } from '../../../workbench/turn'
import { hear } from './hear'

/**
 * Asks the model of a task what comes next.
 * @param system what holds for the whole task
 */
export const askerFor =
  (turn: Turn, system: string, request: Asker<Heard>['request'], notice: Stage['notice']) =>
  async (brief: Brief) => {
    try {
      return await askPatiently<Heard>(brief, {
        request,
        notice,
        systemOf: (given) =>
          [system, given.instructions, ...toldOfRest(given)].filter(Boolean).join('\n\n'),
        hear: (given) => hear(given, turn),
        async rest(ms, { message }, attempt) {
          turn.tell({ type: 'error', text: `${message} ${attempt}/${MOST_PAUSES}` })
          await wait(ms, undefined, { signal: turn.signal })
        },
      })
    } catch (error) {
      turn.signal.throwIfAborted()
      throw error instanceof ProviderError ? failureOf(error, request.model) : error
    }
  }

function failureOf(error: ProviderError, model: string): TurnFailure {
  const { code, message } = error
  return excessesIn(error, model).excesses.includes('room')
    ? new TurnFailure('context_too_long', 'The model has too little room for this task.')
    : new TurnFailure(code === 'model_not_found' ? 'model_unavailable' : code, message)
}

/** Tells the person what no model says: each thing once. */
export const noticeFor =
  (turn: Turn, locale: SupportedLocale): Stage['notice'] =>
  (notice, names = []) => {
    const text = noticeIn(locale, notice, names)
    if (turn.earlier().some((event) => event.text === text)) return
    turn.tell({ type: 'session', text, data: { command: 'notice' } })
  }
