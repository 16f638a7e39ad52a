/**
 * How a page tells where its reader is, and how it is led back there after it was built anew. The page's
 * own script and the app keep to the same figures.
 */
export const LIMITS = {
  /** Letters of a path, and its steps. */
  path: 1000,
  steps: 40,
  heading: 200,
  label: 120,
  /** What the reader did to get there. More than that is not done again. */
  inputs: 60,
  hash: 500,
} as const

/** The keys that lead through a page, with the numbers that old scripts ask for. */
export const KEY_CODES: Readonly<Record<string, number>> = {
  Enter: 13,
  ' ': 32,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Escape: 27,
  Backspace: 8,
}

export const FURTHEST_SCROLL = 10_000_000

/** Names an element by its id, or by its place among those of its kind. */
export const ID_STEP = /^#[a-z][\w.:-]{0,99}$/i
export const TAG_STEP = /^[a-z][a-z\d-]{0,63}:\d{1,4}$/i

export type ViewInput =
  | { readonly type: 'key'; readonly key: string; readonly shiftKey: boolean }
  | { readonly type: 'click'; readonly path: string; readonly label: string }

export interface ScrolledPart {
  readonly path: string
  readonly top: number
  readonly left: number
}

/** Where the reader of a page is, and how they came there. */
export interface ViewRecord {
  readonly type: 'view'
  readonly hash: string
  readonly scrollX: number
  readonly scrollY: number
  readonly container: ScrolledPart | null
  readonly inputs: readonly ViewInput[]
  /** They did too much to be done again. */
  readonly overflow: boolean
  readonly heading: string
}

export const clip = (text: string | null | undefined, longest: number): string =>
  (text ?? '').replaceAll(/\s+/g, ' ').trim().slice(0, longest)

/** A distance that can be scrolled to. Anything else is the start. */
export const scrollOffset = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0
    ? Math.min(FURTHEST_SCROLL, Math.round(value))
    : 0
