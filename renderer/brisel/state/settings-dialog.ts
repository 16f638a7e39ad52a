import { createStore } from '../../lib/store'
import type { SettingsSectionId } from '../lib/settings/sections'

export interface SettingsPlace {
  /** Null: the list of sections, where the window is too narrow for both. */
  readonly section: SettingsSectionId | null
  /** A part of the section that somebody comes for: the type of a provider whose key was refused. */
  readonly anchor?: string
  /** Somebody waits for this to be mended: called once it is saved and works. The dialog closes then. */
  readonly onMended?: () => void
}

/** Where the settings are open. Null: nowhere. */
export const settingsPlace = createStore<SettingsPlace | null>(null)

/** Callable from everywhere: the frame draws the dialog. */
export const openSettings = (
  section: SettingsSectionId = 'agent',
  anchor?: string,
  onMended?: () => void,
): void => settingsPlace.set({ section, anchor, onMended })
