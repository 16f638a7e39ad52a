import { look, startLook } from '../../../lib/look/look'

/** Before the App the style shows as a preset of its own, for day or night. */
const PRESETS = {
  '8bit': { light: 'gameboy', dark: null },
  other: { light: 'daylight', dark: 'midnight' },
} as const

function applyArcadePreset(): void {
  const { skin, theme } = look.get()
  const preset = PRESETS[skin === '8bit' ? skin : 'other'][theme]
  if (preset) document.body.dataset['arcadePreset'] = preset
  else delete document.body.dataset['arcadePreset']
}

/** Gives the page the look that was chosen, before anything is drawn. */
export function applyAppearance(): void {
  startLook()
  applyArcadePreset()
  look.subscribe(applyArcadePreset)
}
