import type { Heard } from '../../models/answer'
import type { ModelCall, ModelResult } from '../../models/model'
import type { Progress } from '../../models/repeats'

const DONE_BEFORE =
  'You did exactly this before, and it came to the same. Try something else, say what is in the way, or say that you are done.'

/**
 * Does what a model asks for, one after the other: it can ask for a file and for a change of it at once. Null where
 * it only repeats itself.
 */
export async function runCalls(
  { calls, isLost }: Heard,
  run: (call: ModelCall) => Promise<ModelResult>,
  progressOf: (call: ModelCall, result: ModelResult) => Progress,
): Promise<readonly ModelResult[] | null> {
  if (isLost) return null
  const results: ModelResult[] = []
  for (const call of calls) {
    const result = await run(call)
    const progress = progressOf(call, result)
    if (progress === 'stuck') return null
    const hint = progress === 'repeated' ? `\n${DONE_BEFORE}` : ''
    results.push({ ...result, text: result.text + hint })
  }
  return results
}
