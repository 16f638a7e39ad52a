import { trimmed } from '../../../../shared/json'
import type { ModelCall } from '../../../models/model'
import { watchSteps } from '../../../models/repeats'
import type { Progress } from '../../../models/repeats'
import type { Done } from '../../../workbench/tools/done'

const IS_TEST = /\b(test|tests|spec|check|pytest|vitest|jest|mocha)\b/

/**
 * Watches whether a model gets on: steps that come to the same again and again lead nowhere, and a
 * change is done only when the tests have passed after it.
 */
export function openProgress(tests: readonly string[]) {
  let steps = watchSteps(1)
  let isUnchecked = false
  let hasAsked = false
  return {
    note({ name, args }: ModelCall, { ok, text: told }: Done): Progress {
      // Times and counts differ from run to run.
      const step = JSON.stringify([name, args, told.replaceAll(/\d+(\.\d+)?/g, '0')])
      const seen = steps(step)
      const command = trimmed(args.command)
      if (name === 'edit' && ok) {
        steps = watchSteps(1)
        isUnchecked = tests.length > 0
      }
      if (name === 'run' && (tests.includes(command) || IS_TEST.test(command))) isUnchecked = !ok
      return seen
    },
    isUnchecked: () => isUnchecked,
    /** Whether this is the first time. */
    askOnce() {
      const isFirst = !hasAsked
      hasAsked = true
      return isFirst
    },
  }
}
