export const MODAL_SIZES = {
  sm: { width: 'min(480px, 92vw)', maxHeight: 'min(480px, 86vh)' },
  md: { width: 'min(720px, 92vw)', maxHeight: 'min(640px, 86vh)' },
  lg: { width: 'min(1080px, 94vw)', maxHeight: 'min(820px, 88vh)' },
} as const

/** What a dialog covers: ordinary dialogs, then the search palette, then everything. */
export const MODAL_LAYERS = { default: 80, palette: 500, system: 1200 } as const

export type ModalSize = keyof typeof MODAL_SIZES
export type ModalLayer = keyof typeof MODAL_LAYERS
