/*
 * Joins the two ways through the first run over one session, so the hosted road and the own-key
 * road change the same state. Callers get a single object with the session's state and actions
 * beside those of both roads. `load` starts the model catalogue and the deployment check together
 * and returns at once, so their results reach the state later.
 */
import { asList, asRecord, isString } from '../../../../shared/json'
import { KNOWN_MODELS } from '../../../brisel/lib/models/known-models'
import { hostedRoad } from './hosted-account'
import { type Outside, realOutside } from './outside'
import { ownKeyRoad } from './own-key'
import { CUSTOM_MODEL } from './provider-choice'
import { createSession } from './session'
import type { OnboardingState } from './state'

export type OnboardingFlow = ReturnType<typeof createOnboarding>

/** What happens in the first run, from its first screen to the workspace. */
export function createOnboarding(outside: Outside = realOutside) {
  const session = createSession(outside)
  const { state, change, finish, follow } = session
  const hosted = hostedRoad(session)

  async function loadModels(): Promise<void> {
    const catalog = await outside.fetchRecommendedModels()
    if (!catalog) return
    const lists = listsOf(catalog.recommendedModels)
    // Counts providers, not models: `{ gemini: [] }` is still used as it is, and only a catalogue
    // without any provider gives way to `KNOWN_MODELS`.
    const recommendedModels = Object.keys(lists).length > 0 ? lists : KNOWN_MODELS
    // Read after the fetch, so that a choice made meanwhile is the one judged: a listed model or
    // `CUSTOM_MODEL` stays, any other becomes empty.
    const { provider, model } = state.get()
    const isOffered = model === CUSTOM_MODEL || recommendedModels[provider]?.includes(model)
    const modelLabels = textsOf(catalog.modelLabels)
    change({ recommendedModels, modelLabels, model: isOffered ? model : '' })
  }

  return {
    state,
    change,
    finish,
    follow,
    load: () => void Promise.all([loadModels(), hosted.loadDeployment()]),
    ...ownKeyRoad(session),
    ...hosted,
  }
}

const entriesOf = (answer: unknown) => Object.entries(asRecord(answer))

const textsOf = (answer: unknown): OnboardingState['modelLabels'] =>
  Object.fromEntries(
    entriesOf(answer).filter((entry): entry is [string, string] => isString(entry[1])),
  )

const listsOf = (answer: unknown): OnboardingState['recommendedModels'] =>
  Object.fromEntries(
    entriesOf(answer).map(([provider, ids]) => [provider, asList(ids).filter(isString)]),
  )
