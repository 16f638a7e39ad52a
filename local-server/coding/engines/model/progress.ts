import { trimmed } from '../../../../shared/json'
import type { ModelCall } from '../../../models/model'
import { watchCircles } from '../../../models/repeats'
import type { Progress } from '../../../models/repeats'
import type { Done } from '../../../workbench/tools/done'
import { tellsOfTests } from '../../../workbench/tools/test-runs'

/**
 * Watches whether a model gets on: steps that come to the same again and again lead nowhere, and a
 * change is done only when the tests have passed after it.
 */
export function openProgress(
  tests: readonly string[],
  hasWritten: (since: number) => Promise<boolean>,
) {
  const steps = watchCircles(1)
  let hasFailed = false
  let mayHaveWritten = false
  const begunAt = Date.now()
  let checkedAt = begunAt
  return {
    note: ({ name, args }: ModelCall, { ok, text: told }: Done): Progress => {
      // Times and counts differ from run to run.
      const step = JSON.stringify([name, args, told.replaceAll(/\d+(\.\d+)?/g, '0')])
      const seen = steps(step)
      if (name === 'edit' || name === 'run') mayHaveWritten = true
      if (name === 'run' && tellsOfTests(trimmed(args.command), tests)) {
        hasFailed = !ok
        if (ok) [checkedAt, mayHaveWritten] = [Date.now(), false]
      }
      return seen
    },
    /** Who only looks whether tests pass has the answer when they fail. */
    isUnchecked: async () =>
      hasFailed
        ? hasWritten(begunAt)
        : mayHaveWritten && tests.length > 0 && (await hasWritten(checkedAt)),
  }
}
