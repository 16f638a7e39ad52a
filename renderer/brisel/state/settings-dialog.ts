import { createStore } from '../../lib/store'
import { isMobileWindow } from '../../lib/page/use-viewport-breakpoints'
import type { SettingsSectionId } from '../lib/settings/sections'
import type { SettingsPatch } from '../lib/settings/settings-model'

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

let lastSection: SettingsSectionId = 'agent'

/** Begins when the App mounts. Gives back how to end it. */
export const watchSettingsPlace = (): (() => void) =>
  settingsPlace.subscribe(() => {
    lastSection = settingsPlace.get()?.section ?? lastSection
  })

/**
 * Callable from everywhere: the frame draws the dialog.
 * @param section without one they open where they were left, or with the list if that takes the window
 */
export const openSettings = (
  section?: SettingsSectionId,
  anchor?: string,
  onMended?: () => void,
): void => {
  const left = isMobileWindow() ? null : lastSection
  settingsPlace.set({ section: section ?? left, anchor, onMended })
}

/** What somebody tries in the settings, before it is saved. */
export const settingsPreview = createStore<SettingsPatch>({})

/** @param value undefined ends the preview */
export function previewSetting(name: string, value: unknown): void {
  const { [name]: _before, ...others } = settingsPreview.get()
  settingsPreview.set(value === undefined ? others : { ...others, [name]: value })
}
