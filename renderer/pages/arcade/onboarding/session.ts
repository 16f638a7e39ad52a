import { createStore, type Store } from '../../../lib/store'
import { pickRoleModelLines } from '../../../lib/sync-settings'
import type { Outside } from './outside'
import { installResultAction, saveOnboardingSettings } from './save'
import { initialState, modelOptions, type OnboardingState } from './state'

const SUCCESS_SHOWN_MS = 2000

/** Model lines come along when there was no server yet to take them. */
export type OnComplete = (modelLines?: readonly string[]) => void

/** What all roads through the first run share: its state, and the one save that ends it. */
export interface Session {
  readonly state: Store<OnboardingState>
  readonly outside: Outside
  readonly change: (changes: Partial<OnboardingState>) => void
  /** Does nothing while another save goes on, or after one that succeeded. */
  readonly saveOnce: (lines: readonly string[]) => Promise<void>
  /** Ends the first run without a save. Once. */
  readonly finish: () => void
  readonly hasSaveBegun: () => boolean
  /** Says who is told when the first run is through. */
  readonly follow: (listener: OnComplete) => void
}

export function createSession(outside: Outside): Session {
  const state = createStore(initialState(outside))
  let onComplete: OnComplete = () => undefined
  let hasSaveBegun = false

  const change = (changes: Partial<OnboardingState>) => {
    const next = { ...state.get(), ...changes }
    state.set({ ...next, model: next.model || (modelOptions(next)[0] ?? '') })
  }

  async function save(lines: readonly string[]): Promise<void> {
    change({ isSaving: true })
    const writer = {
      saveSettings: outside.saveSettings,
      syncToDb: outside.syncProviderSettings,
      syncModels: outside.syncModelSettings,
    }
    const result = await saveOnboardingSettings(writer, lines)
    const status = result.ok ? null : await outside.checkInstall().catch(() => null)
    const next = installResultAction(result, status)
    switch (next.action) {
      case 'success':
        change({ phase: 'success' })
        setTimeout(() => onComplete(), SUCCESS_SHOWN_MS)
        break
      case 'defer':
        onComplete(pickRoleModelLines(lines))
        break
      case 'error':
        hasSaveBegun = false
        change({ phase: 'error', error: next.error, isSaving: false, isAutomatic: false })
    }
  }

  return {
    state,
    outside,
    change,
    saveOnce: async (lines) => {
      if (hasSaveBegun) return
      hasSaveBegun = true
      await save(lines)
    },
    finish: () => {
      if (hasSaveBegun) return
      hasSaveBegun = true
      onComplete()
    },
    hasSaveBegun: () => hasSaveBegun,
    follow: (listener) => {
      onComplete = listener
    },
  }
}
