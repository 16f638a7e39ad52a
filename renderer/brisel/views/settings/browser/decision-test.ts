import { useEffect, useState } from 'react'
import { textOf } from '../../../../../shared/json'
import { messageOf, readable } from '../../../../lib/message-of'
import { testDecisionModel } from '../../../api/settings'
import { setSetting, useDrafted } from '../draft/settings-draft'
import { useLatest } from '../draft/use-latest'

/** An organisation's own model for small decisions, as it stands in the settings. */
export const useDecisionModel = () =>
  useDrafted((drafted) => ({
    url: textOf(drafted.decisionModelUrl),
    key: textOf(drafted.decisionModelApiKey),
    model: textOf(drafted.decisionModel),
  }))

export const setDecisionUrl = (url: string) => setSetting('decisionModelUrl', url)
export const setDecisionKey = (key: string) => setSetting('decisionModelApiKey', key)

interface DecisionTexts {
  readonly passed: (ms: number) => string
  readonly failed: (error: string) => string
  readonly untested: string
}

type TestState = 'idle' | 'testing' | { readonly isPassed: boolean; readonly note: string }

/** Asks the model for a decision, to see whether it can make any. */
export function useDecisionTest(texts: DecisionTexts) {
  const { url, key, model } = useDecisionModel()
  const [state, setState] = useState<TestState>('idle')
  const latest = useLatest()
  // What a test says that still runs when the form goes is of no use to anybody.
  useEffect(() => () => void latest(), [latest])
  const ask = async () => {
    try {
      // The server puts the stored key in place of its mask.
      const answer = await testDecisionModel(url.trim(), key, model.trim())
      return answer.ok === true
        ? { isPassed: true, note: texts.passed(answer.ms ?? 0) }
        : { isPassed: false, note: texts.failed(readable(answer.error) || '?') }
    } catch (error) {
      return { isPassed: false, note: messageOf(error, texts.untested) }
    }
  }
  const test = async (): Promise<boolean> => {
    const isLatest = latest()
    setState('testing')
    const result = await ask()
    if (!isLatest()) return false
    setState(result)
    return result.isPassed
  }
  const clear = () => {
    latest()
    setState('idle')
  }
  return {
    state,
    isOff: url.trim() === '' || key === '' || state === 'testing',
    clear,
    test,
  }
}
