import type { FrameLook } from '../../../../shared/document-preview'
import { serverUiLocale, sharedTranslator } from '../../../lib/i18n'
import fontAddress from '../../../ui/fonts/inter.woff2?url'

const PROPERTIES = [
  '--bg',
  '--surface',
  '--surface-2',
  '--line',
  '--line-2',
  '--line-strong',
  '--ink',
  '--ink-3',
  '--ink-4',
  '--ink-5',
  '--accent',
  '--font-sans',
] as const

/** A frame inherits nothing of the page, so it is told how the app looks. */
export function readFrameLook(): FrameLook {
  const style = getComputedStyle(document.body)
  const properties = PROPERTIES.map((name) => [name, style.getPropertyValue(name).trim()] as const)
  return {
    language: serverUiLocale(),
    notShown: sharedTranslator('artifacts')('documentPreview.notShown'),
    scheme: document.body.dataset['theme'] === 'dark' ? 'dark' : 'light',
    properties: Object.fromEntries(properties),
  }
}

/** The app's face for words, which a frame cannot fetch. Without it the system's own does. */
export async function loadFrameFont(): Promise<ArrayBuffer | null> {
  try {
    return await (await fetch(fontAddress)).arrayBuffer()
  } catch {
    return null
  }
}
