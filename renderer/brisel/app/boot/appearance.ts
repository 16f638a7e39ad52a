import { readDisplayStyle, saveDisplayStyle } from '../../../lib/display-styles'
import { createStore } from '../../../lib/store'
import { applyTheme, theme } from '../../../lib/theme'

export const displayStyle = createStore(readDisplayStyle())

/** Before the App the style shows as a preset of its own, for day or night. */
const PRESETS = {
  '8bit': { light: 'gameboy', dark: null },
  other: { light: 'daylight', dark: 'midnight' },
} as const

export function applyArcadePreset(style: string): void {
  const presets = style === '8bit' ? PRESETS['8bit'] : PRESETS.other
  const preset = presets[document.body.dataset['theme'] === 'light' ? 'light' : 'dark']
  if (preset) document.body.dataset['arcadePreset'] = preset
  else delete document.body.dataset['arcadePreset']
}

/** Gives the page the look that was chosen, before anything is drawn. */
export function applyAppearance(): void {
  applyTheme()
  document.body.dataset['skin'] = displayStyle.get()
  applyArcadePreset(displayStyle.get())
}

export function setDisplayStyle(style: string): void {
  saveDisplayStyle(style)
  displayStyle.set(readDisplayStyle())
  applyAppearance()
}

theme.subscribe(applyAppearance)
