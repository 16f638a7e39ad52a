/** The agents that can work on code, and the models of each. One list for the whole workspace. */
import { useEffect } from 'react'
import { deepEqualJson } from '../../../../shared/deep-equal'
import { endAll } from '../../../lib/end-all'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { onVerdileCredentialChanged } from '../../../platform/host'
import { codingApi } from '../../api/coding/client'
import type { CodingEngine } from '../../api/coding/records/computers'
import { settings } from './settings'

interface EngineModels {
  readonly ids: readonly string[]
  /** What new tasks begin with. Empty while nobody knows. */
  readonly usual: string
  readonly error: string
}

interface AgentCatalog {
  readonly engines: readonly CodingEngine[]
  readonly enginesLoading: boolean
  readonly error: string
  /** Of the engines that somebody has asked for. */
  readonly models: ReadonlyMap<string, EngineModels>
}

const NO_MODELS: EngineModels = { ids: [], usual: '', error: '' }

const catalog = createStore<AgentCatalog>({
  engines: [],
  enginesLoading: true,
  error: '',
  models: new Map(),
})
const change = changerOf(catalog)

/** Moves when another account or model is in force: what was asked before does not count. */
let generation = 0
const loads = new Map<string, Promise<void>>()

async function readEngines(): Promise<void> {
  const mine = generation
  try {
    const engines = await codingApi.engines()
    if (mine === generation) change({ engines, enginesLoading: false, error: '' })
  } catch (failure) {
    if (mine !== generation) return
    const error = messageOf(failure, sharedTranslator('code')('catalog.loadAgentsFailed'))
    change({ enginesLoading: false, error })
  }
}

async function readModels(engineId: string): Promise<void> {
  const mine = generation
  const models = await codingApi.models(engineId).then(
    (listed) => ({ ids: listed.filter((id) => id !== ''), usual: listed[0] ?? '', error: '' }),
    (failure: unknown) => ({
      ...NO_MODELS,
      error: messageOf(failure, sharedTranslator('code')('catalog.loadModelsFailed')),
    }),
  )
  if (mine !== generation) return
  change({ models: new Map(catalog.get().models).set(engineId, models) })
  loads.delete(engineId)
}

/** Whoever asks for the same models meanwhile waits with the first. */
function loadEngineModels(engineId: string): Promise<void> {
  const known = catalog.get().models.get(engineId)
  if (engineId === '' || known?.error === '') return Promise.resolve()
  const load = loads.get(engineId) ?? readModels(engineId)
  loads.set(engineId, load)
  return load
}

/** What shows stays until there is something newer. It is read behind the back of whoever writes. */
export function refreshAgentCatalog(): void {
  const wanted = new Set([...catalog.get().models.keys(), ...loads.keys()])
  generation += 1
  loads.clear()
  void readEngines()
  for (const engineId of wanted) loads.set(engineId, readModels(engineId))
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
    refreshAgentCatalog()
  })
}

let watchers = 0
let endWatch = (): void => undefined

function watchCatalog(): () => void {
  watchers += 1
  if (watchers === 1) {
    refreshAgentCatalog()
    endWatch = endAll([onVerdileCredentialChanged(refreshAgentCatalog), watchModelSettings()])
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

/** What people call an agent. Its id, until the agents are known. */
export function useAgentLabel(engineId: string): string {
  const { engines } = useStore(catalog)
  const known = engines.find(({ id }) => id === engineId)?.label
  return known ?? (engineId === 'codex' ? 'Codex' : engineId)
}

/** The models of one agent, which are read when somebody first asks. */
export function useEngineModels(engineId: string) {
  const { models } = useStore(catalog)
  const known = models.get(engineId)
  const isMissing = known === undefined
  useEffect(() => {
    if (isMissing) void loadEngineModels(engineId)
  }, [engineId, isMissing])
  return { ...(known ?? NO_MODELS), isLoading: isMissing }
}
