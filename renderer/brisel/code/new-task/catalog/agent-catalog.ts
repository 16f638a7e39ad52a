/** The agents that can work on code, and the models of each. One list for the whole workspace. */
import { useEffect } from 'react'
import { deepEqualJson } from '../../../../../shared/deep-equal'
import { endAll } from '../../../../lib/end-all'
import { sharedTranslator } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { changerOf, createStore, useStore } from '../../../../lib/store'
import { onVerdileCredentialChanged } from '../../../../platform/host'
import { codingApi } from '../../../api/coding/client'
import type { CodingEngine } from '../../../api/coding/records/computers'
import { settings } from '../../../state/data/settings'

interface EngineModels {
  /** Undefined while nobody knows. */
  readonly ids: readonly string[] | undefined
  readonly error: string
}

interface AgentCatalog {
  readonly engines: readonly CodingEngine[]
  readonly enginesLoading: boolean
  readonly error: string
  readonly models: ReadonlyMap<string, EngineModels>
}

const UNKNOWN: AgentCatalog = { engines: [], enginesLoading: true, error: '', models: new Map() }

const catalog = createStore(UNKNOWN)
const change = changerOf(catalog)

/** Moves when another account is in force: what was asked for the last one does not count. */
let generation = 0
const loads = new Map<string, Promise<void>>()

async function readEngines(): Promise<void> {
  const mine = generation
  try {
    const engines = await codingApi.engines()
    if (mine === generation) change({ engines, enginesLoading: false, error: '' })
  } catch (failure) {
    if (mine !== generation) return
    const error = messageOf(failure) || sharedTranslator('code')('catalog.loadAgentsFailed')
    change({ enginesLoading: false, error })
  }
}

async function readModels(engineId: string): Promise<void> {
  const mine = generation
  const models = await codingApi.models(engineId).then(
    (ids) => ({ ids, error: '' }),
    (failure: unknown) => ({
      ids: [],
      error: messageOf(failure) || sharedTranslator('code')('catalog.loadModelsFailed'),
    }),
  )
  if (mine !== generation) return
  change({ models: new Map(catalog.get().models).set(engineId, models) })
  loads.delete(engineId)
}

/** Whoever asks for the same models meanwhile waits with the first. */
export function loadEngineModels(engineId: string): Promise<void> {
  const known = catalog.get().models.get(engineId)
  if (engineId === '' || (known?.ids && known.error === '')) return Promise.resolve()
  const load = loads.get(engineId) ?? readModels(engineId)
  loads.set(engineId, load)
  return load
}

/** Another account has other agents. */
function beginAnew(): void {
  generation += 1
  loads.clear()
  catalog.set(UNKNOWN)
  void readEngines()
}

/** What shows stays until there is something newer: a model may have been set up since. */
function refresh(): void {
  void readEngines()
  for (const engineId of catalog.get().models.keys()) void readModels(engineId)
}

function watchModelSettings(): () => void {
  const offered = () => {
    const { recommendedModels, providerStatus, planningProvider, planningModel } = settings.get()
    return { recommendedModels, providerStatus, planningProvider, planningModel }
  }
  let last = offered()
  return settings.subscribe(() => {
    const now = offered()
    if (deepEqualJson(now, last)) return
    last = now
    refresh()
  })
}

let watchers = 0
let endWatch = (): void => undefined

function watchCatalog(): () => void {
  watchers += 1
  if (watchers === 1) {
    refresh()
    endWatch = endAll([onVerdileCredentialChanged(beginAnew), watchModelSettings()])
  }
  return () => {
    watchers -= 1
    if (watchers === 0) endWatch()
  }
}

/** @param isEnabled off where nobody works on code */
export function useCodeAgentCatalog(isEnabled = true): AgentCatalog {
  useEffect(() => (isEnabled ? watchCatalog() : undefined), [isEnabled])
  return useStore(catalog)
}

/** The models of one agent, which are read when somebody first asks. */
export function useEngineModels(engineId: string) {
  const { models } = useStore(catalog)
  const known = models.get(engineId)
  const isMissing = known === undefined
  useEffect(() => {
    if (isMissing) void loadEngineModels(engineId)
  }, [engineId, isMissing])
  return { ids: known?.ids ?? [], error: known?.error ?? '', isLoading: isMissing }
}
