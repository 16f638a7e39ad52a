/*
 * Works out which engine, model, effort and permission a new task gets, and lists the alternatives
 * for the pickers. What the person picked comes first, then the project's default, then the
 * general settings; engine and model are also held against what the catalog offers. The order of
 * the steps matters: models are loaded for the engine that was settled on, and efforts are derived
 * from the settled model. Picks are kept under a subject made of the project's defaults and the
 * usual engine and model.
 */
import { useMemo, useRef } from 'react'
import { textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import type { CodingEngine } from '../../../api/coding/records/computers'
import type { CodeProject } from '../../../api/coding/records/projects'
import { buildModelPickerOptions } from '../../../components/model-picker/model-picker-options'
import {
  effortLevelOptions,
  effortOptionsFor,
  pickEffort,
  resolveEffort,
} from '../../../lib/models/efforts'
import { modelLabel } from '../../../lib/models/model-names'
import { refreshModels, settings } from '../../../state/data/settings'
import type { PermissionLevel } from '../../composer/parts/permissions'
import {
  refreshAgentCatalog,
  useCodeAgentCatalog,
  useEngineModels,
} from '../../../state/data/agent-catalog'
import { pickFallbackModel } from '../../../lib/models/pick-fallback-model'
import { useRetry } from '../../data/use-retry'
import { useStateOf } from '../use-state-of'

/** What the person chose for this task. All else comes from the project, and from the settings. */
interface Picks {
  readonly engineId?: string
  readonly model?: string
  readonly effort?: string
  readonly permission?: PermissionLevel
}

const NOTHING: Picks = {}
const USUAL_ENGINE = 'codex'
const REFRESH_PAUSE_MS = 5000

/** The agent that was wished for, where it can work, and else one that can. */
function usableEngine(
  engines: readonly CodingEngine[],
  wished: string,
  usual: string,
): CodingEngine | undefined {
  const available = engines.filter((engine) => engine.available)
  // The ids stand in order of preference. With "a" wished, "b" usual, and only "b" and "codex"
  // available, the list is b, codex, so b wins.
  const [best] = [wished, usual, USUAL_ENGINE].flatMap((id) =>
    available.filter((engine) => engine.id === id),
  )
  // An unavailable engine is returned only when none is available, so that it can still be
  // described. The result is undefined where the catalog does not know the wished one either.
  return best ?? available[0] ?? engines.find(({ id }) => id === wished)
}

/** Who does a task, with which model, how hard it thinks, and what it may. */
export function useAgentChoice(project: CodeProject | null) {
  const t = useTexts('code')
  const known = useStore(settings)
  const usualEngine = textOf(known.codingAgentEngine) || USUAL_ENGINE
  const usualModel = textOf(known.codingAgentModel) || 'gpt'
  const { id, default_engine_id, default_model, permission_mode } = project ?? {}
  const subject = JSON.stringify([
    [id, default_engine_id, default_model, permission_mode],
    [usualEngine, usualModel],
  ])
  const [picks, setPicks] = useStateOf(subject, NOTHING)

  const catalog = useCodeAgentCatalog()
  const wishedEngine = picks.engineId ?? (default_engine_id || usualEngine)
  const engine = usableEngine(catalog.engines, wishedEngine, usualEngine)
  // Without any engine from the catalog, the wished id still stands, so a request can name one.
  const engineId = engine?.id ?? wishedEngine
  // Until the engines are known the id is only a guess, so an empty one is passed instead.
  const models = useEngineModels(catalog.enginesLoading ? '' : engineId)
  const error = catalog.error || models.error
  useRetry(error !== '', refreshAgentCatalog)

  const modelOptions = useMemo(
    () =>
      buildModelPickerOptions(
        models.ids.map((model) => ({ id: model, name: modelLabel(model, known.modelLabels) })),
        known,
      ),
    [models.ids, known],
  )
  const enabled = modelOptions.filter((option) => !option.disabled).map(({ value }) => value)
  const wishedModel = picks.model ?? (default_model || usualModel)
  const isOffered = modelOptions.some(({ value }) => value === default_model)
  // While models load, the wished one stays, so the choice does not jump. Afterwards it must be
  // enabled. The project's default only has to be listed: isOffered looks at disabled options too.
  const model =
    models.isLoading || enabled.includes(wishedModel)
      ? wishedModel
      : default_model && isOffered
        ? default_model
        : // The first of the others would be another provider's than the one that answers in chats.
          models.usual && pickFallbackModel(wishedModel, enabled, default_model || usualModel)

  const efforts = effortOptionsFor(model, known.modelEfforts)
  const projectEffort = project?.default_reasoning_effort
  const refreshedAt = useRef(0)
  return {
    engineId,
    engine,
    model,
    modelOption: modelOptions.find(({ value }) => value === model),
    modelOptions,
    hasModels: enabled.length > 0,
    isLoading: catalog.enginesLoading || models.isLoading,
    areEnginesLoading: catalog.enginesLoading,
    error,
    engineOptions: catalog.engines.map(({ id: value, label, available, reason }) => ({
      value,
      label: label || value,
      disabled: !available,
      description: available ? undefined : reason || t('newTaskDraft.engineUnavailable'),
    })),
    effortOptions: efforts && effortLevelOptions(efforts, projectEffort),
    effort: resolveEffort(picks.effort, projectEffort, efforts),
    /** What the task is begun with. The model's own is left to the server. */
    sentEffort: pickEffort(picks.effort, projectEffort, efforts) ?? undefined,
    permission: picks.permission ?? (permission_mode || 'supervised'),
    // Merges into the picks of the current render, so fields that change together belong in one
    // call. A field given as undefined falls back to the defaults.
    pick: (next: Picks) => setPicks({ ...picks, ...next }),
    /** For whoever opens the list. */
    refreshModels() {
      // Opened at seconds 0, 3 and 6, the list is refreshed at 0 and 6. The call at 3 is dropped
      // and does not move the mark.
      if (Date.now() - refreshedAt.current < REFRESH_PAUSE_MS) return
      refreshedAt.current = Date.now()
      void refreshModels()
    },
  }
}
