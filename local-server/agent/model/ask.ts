import { ProviderError } from '../../models/model'
import type { ModelRequest } from '../../models/model'
import { pauseAfter } from '../../models/patience'
import { excessesIn } from '../../models/refusals'
import type { Stage } from '../agent'
import { messagesOf } from './brief'
import type { Brief } from './brief'
import { serversCutShort } from './fewer-tools'
import { makeDo } from './make-do'
import { withoutOldResults } from './room'

/** How an agent talks to its model, and to the person meanwhile. */
export interface Asker<Answer> {
  readonly request: Omit<ModelRequest, 'system' | 'messages' | 'tools'>
  /** What the model is told besides the conversation. */
  readonly systemOf: (brief: Brief) => string
  readonly hear: (request: ModelRequest) => Promise<Answer>
  readonly notice: Stage['notice']
  /** Waits for a busy provider. Throws its error where the person should rather know at once. */
  readonly rest: (ms: number, error: ProviderError, attempt: number) => Promise<void>
}

/**
 * Asks with less where the model's server refuses what there is, and tells with what it went. Where a
 * provider is busy, it asks again after a while.
 */
export async function askPatiently<Answer>(
  begun: Brief,
  { request, systemOf, hear, notice, rest }: Asker<Answer>,
): Promise<Answer & { readonly brief: Brief }> {
  let brief = withoutOldResults(begun)
  for (let attempt = 1; ;) {
    const given = { system: systemOf(brief), messages: messagesOf(brief), tools: brief.tools }
    try {
      return { ...(await hear({ ...request, ...given })), brief }
    } catch (error) {
      if (!(error instanceof ProviderError)) throw error
      const less = makeDo(brief, excessesIn(error, request.model), systemOf)
      if (less) {
        if (less.notice) notice(less.notice, less.about)
        const cutShort = serversCutShort(brief.tools, less.brief.tools)
        if (cutShort.length > 0) notice('toolsLeftOut', cutShort)
        brief = less.brief
        continue
      }
      const pause = pauseAfter(error, attempt)
      if (pause === null) throw error
      await rest(pause, error, attempt)
      attempt += 1
    }
  }
}
