import { signOfLife } from '../agent'
import type { Stage, ToolRun } from '../agent'
import { hearAnswer } from '../../models/answer'
import type { Heard } from '../../models/answer'
import { ProviderError, USAGE_EVENT } from '../../models/model'
import type { ModelRequest } from '../../models/model'

/** After so long without a word, the person is told what the agent waits for. */
const WAIT_TOLD_AFTER_MS = 5000
/** The page gives up on a turn that is silent for minutes, and small models write a file for longer. */
const SIGN_OF_LIFE_MS = 60_000

export interface HeardInChat extends Heard {
  /** Each call that was begun, with what the page was told of it before it was whole. */
  readonly runs: ReadonlyMap<string, ToolRun | null>
}

/** @param begin shows a tool before its call is whole. Null where the person is told with the whole call. */
export async function hear(
  request: ModelRequest,
  stage: Stage,
  begin: (tool: string) => ToolRun | null,
): Promise<HeardInChat> {
  const { length } = stage.written()
  const runs = new Map<string, ToolRun | null>()
  let isWritingFile = false
  const waiting = setTimeout(() => {
    if (!isWritingFile) stage.emit(waitFor('model_wait'))
  }, WAIT_TOLD_AFTER_MS)
  const writing = setInterval(() => {
    if (isWritingFile) stage.emit(signOfLife)
  }, SIGN_OF_LIFE_MS)
  try {
    const heard = await hearAnswer(request, (part, repeated) => {
      waiting.refresh()
      isWritingFile = part.kind === 'call-start' || part.kind === 'call-text'
      if (part.kind === 'text') {
        stage.answer(part.text)
        stage.takeBack(repeated)
      } else if (part.kind === 'no-text') stage.takeBack(stage.written().length - length)
      else if (part.kind === 'thought') stage.think(part.text)
      else if (part.kind === 'call-start') runs.set(part.id, begin(part.name))
    })
    const { unmade, usage } = heard
    // For the next messages. Pages pass it by.
    if (unmade.length > 0) stage.emit({ type: 'response.unmade_calls', unmade })
    // The plan pays for models of the hosted service.
    const isIncluded = request.connection.type === 'quorl_cloud'
    if (usage)
      stage.emit({ type: USAGE_EVENT, model: request.model, usage, is_included: isIncluded })
    return { ...heard, runs }
  } catch (error) {
    // It may be asked once more, and begins them anew then.
    if (error instanceof ProviderError) for (const run of runs.values()) run?.end('', false)
    throw error
  } finally {
    clearTimeout(waiting)
    clearInterval(writing)
  }
}

/** Tells the person what the agent waits for. */
export const waitFor = (phase: 'rate_limited' | 'model_wait') => ({
  type: 'response.in_progress',
  thought_role: 'thought.progress',
  phase,
})
