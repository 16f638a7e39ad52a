/** Settings that are saved by themselves, one by one, with a word beside the field. */
import { diagnostic } from '../../../../../shared/diagnostics'
import { createStore, useSelected } from '../../../../lib/store'
import { saveSettings } from '../../../state/data/settings'
import { previewSetting } from '../../../state/settings-dialog'
import { currentOpening } from './screen-state'
import { acknowledge, isCurrent, setSetting } from './settings-draft'

const SHOWN_FOR_MS = 1400
const FADES_FOR_MS = 500

export interface SaveBadge {
  readonly state: 'saving' | 'saved' | 'error'
  readonly fading: boolean
}

const badges = createStore<ReadonlyMap<string, SaveBadge>>(new Map())

export const useSaveBadge = (name: string): SaveBadge | undefined =>
  useSelected(badges, (all) => all.get(name))

function setBadge(name: string, badge: SaveBadge | null): void {
  const next = new Map(badges.get())
  if (badge) next.set(name, badge)
  else next.delete(name)
  badges.set(next)
}

type Timer = ReturnType<typeof setTimeout>
interface Waiting {
  readonly timer: Timer
  readonly save: () => Promise<void>
}
const waiting = new Map<string, Waiting>()
const fades = new Map<string, Timer>()

export interface AutoSaveOptions {
  /** For what is typed: only the last value is sent. */
  readonly debounceMs?: number
}

export function autoSaveSetting(
  name: string,
  value: unknown,
  { debounceMs = 0 }: AutoSaveOptions = {},
): void {
  const entry = setSetting(name, value, { autoSave: true })
  previewSetting(name, value)
  clearTimeout(waiting.get(name)?.timer)
  clearTimeout(fades.get(name))
  const asked = currentOpening()
  const save = async () => {
    waiting.delete(name)
    setBadge(name, { state: 'saving', fading: false })
    try {
      await saveSettings({ [name]: value })
      // A newer value has a save of its own, and the word beside the field with it.
      if (acknowledge(new Map([[name, entry]])).length === 0) return
      previewSetting(name, undefined)
      setBadge(name, { state: 'saved', fading: false })
      fades.set(name, setTimeout(fadeBadge, SHOWN_FOR_MS, name))
    } catch (error) {
      if (!isCurrent(name, entry)) return
      setBadge(name, { state: 'error', fading: false })
      diagnostic(
        'renderer.brisel.views.settings.SettingsView',
        'WARNING',
        'auto_save_failed_for',
        error,
      )
    } finally {
      // The dialog has gone, and with it whoever would say that this was only tried.
      if (asked !== currentOpening()) previewSetting(name, undefined)
    }
  }
  if (debounceMs === 0) void save()
  else waiting.set(name, { save, timer: setTimeout(() => void save(), debounceMs) })
}

function fadeBadge(name: string): void {
  if (badges.get().get(name)?.state !== 'saved') return
  setBadge(name, { state: 'saved', fading: true })
  fades.set(name, setTimeout(setBadge, FADES_FOR_MS, name, null))
}

/** The dialog goes, or the whole page: what still waits is saved now. */
export const saveWaiting = (): Promise<unknown> =>
  Promise.all(
    [...waiting.values()].map(({ timer, save }) => {
      clearTimeout(timer)
      return save()
    }),
  )

export function endAutoSaves(): void {
  void saveWaiting()
  for (const [name, { state }] of badges.get()) {
    if (state === 'error') previewSetting(name, undefined)
  }
  for (const timer of fades.values()) clearTimeout(timer)
  fades.clear()
  badges.set(new Map())
}
