/** How much of the width the document takes from its task. */
const DOC_SHARE_DEFAULT = 0.58
const DOC_SHARE_MIN = 0.32
const DOC_SHARE_MAX = 0.78
const DOC_SHARE_STEP = 0.02

export const docShareOf = (share: number = DOC_SHARE_DEFAULT): number =>
  Math.min(DOC_SHARE_MAX, Math.max(DOC_SHARE_MIN, share))

export const sharePercent = (share: number): number => Math.round(share * 100)
export const [MIN_PERCENT, MAX_PERCENT] = [sharePercent(DOC_SHARE_MIN), sharePercent(DOC_SHARE_MAX)]

export const docSplitColumns = (share: number): string =>
  `minmax(min(320px, 40%), 1fr) minmax(min(400px, 60%), ${Math.round(share * 1000) / 10}%)`

/** The document stands on the right: it grows to the left. */
export function docShareForKey(share: number, key: string): number | null {
  if (key === 'ArrowLeft') return docShareOf(share + DOC_SHARE_STEP)
  if (key === 'ArrowRight') return docShareOf(share - DOC_SHARE_STEP)
  if (key === 'Home') return DOC_SHARE_MIN
  return key === 'End' ? DOC_SHARE_MAX : null
}

export const docShareAtPointer = ({ right, width }: DOMRect, x: number): number =>
  width > 0 ? docShareOf((right - x) / width) : DOC_SHARE_DEFAULT
