/**
 * What was changed in the settings and is not saved yet, laid over what is. It lives as long as the
 * dialog. Each change makes a new entry: a save that ends tells by the entry, not by the value,
 * whether something was changed since.
 */
import { endAll } from '../../../../lib/end-all'
import type { JsonRecord } from '../../../../../shared/json'
import { createStore, useSelected } from '../../../../lib/store'
import { deepEqualJson } from '../../../../../shared/deep-equal'
import {
  UNSENT_SETTINGS,
  type SettingsPatch,
  type SettingsRecord,
} from '../../../lib/settings/settings-model'
import { settings } from '../../../state/data/settings'

export interface DraftEntry {
  readonly value: unknown
  /** Saved by itself, so that the save bar leaves it alone. */
  readonly autoSave: boolean
}
export type DraftEntries = ReadonlyMap<string, DraftEntry>

const NOTHING: DraftEntries = new Map()
const draft = createStore(NOTHING)

const valuesOf = (entries: DraftEntries): JsonRecord =>
  Object.fromEntries([...entries].map(([name, { value }]) => [name, value]))

const layOver = (record: SettingsRecord, entries: DraftEntries): SettingsRecord =>
  entries.size === 0 ? record : { ...record, ...valuesOf(entries) }

let last = { record: settings.get(), entries: NOTHING, drafted: settings.get() }

/** The settings as the dialog shows them. */
export const draftedSettings = {
  get(): SettingsRecord {
    const record = settings.get()
    const entries = draft.get()
    if (last.record !== record || last.entries !== entries) {
      last = { record, entries, drafted: layOver(record, entries) }
    }
    return last.drafted
  },
  subscribe(changed: () => void): () => void {
    return endAll([settings.subscribe(changed), draft.subscribe(changed)])
  },
}

/** A part of the settings as shown. Whoever reads a part is drawn anew only for a change of it. */
export const useDrafted = <Part>(select: (drafted: SettingsRecord) => Part): Part =>
  useSelected(draftedSettings, select)

export const useSetting = (name: string): unknown => useDrafted((drafted) => drafted[name])

export function setSetting(name: string, value: unknown, { autoSave = false } = {}): DraftEntry {
  const entry = { value, autoSave }
  draft.set(new Map(draft.get()).set(name, entry))
  return entry
}

/** Several at once, for what hangs together. */
export function setSettings(patch: SettingsPatch): void {
  const next = new Map(draft.get())
  for (const [name, value] of Object.entries(patch)) next.set(name, { value, autoSave: false })
  draft.set(next)
}

/** What the save bar would save now. */
export function capture(): { readonly entries: DraftEntries; readonly patch: SettingsPatch } {
  const entries = new Map([...draft.get()].filter(([, { autoSave }]) => !autoSave))
  const sent = new Map([...entries].filter(([name]) => !UNSENT_SETTINGS.has(name)))
  return { entries, patch: valuesOf(sent) }
}

/** Takes saved entries out, but for those that were replaced since. Gives back whose were. */
export function acknowledge(entries: DraftEntries): readonly string[] {
  const next = new Map(draft.get())
  const removed = [...entries].flatMap(([name, entry]) => {
    if (next.get(name) !== entry) return []
    next.delete(name)
    return [name]
  })
  if (removed.length > 0) draft.set(next)
  return removed
}

export const isCurrent = (name: string, entry: DraftEntry): boolean =>
  draft.get().get(name) === entry

/** Whether there is something to save that does not save itself. */
export const isDirty = (): boolean => {
  const record = settings.get()
  return Object.entries(capture().patch).some(
    ([name, value]) => !deepEqualJson(value, record[name]),
  )
}
export const useIsDirty = (): boolean => useSelected(draftedSettings, isDirty)

export const dropDraft = (): void => draft.set(NOTHING)
