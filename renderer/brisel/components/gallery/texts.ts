import { sharedTranslator } from '../../../lib/i18n'
import type { GalleryEntry } from '../../lib/gallery/manifest'

const joined = (facts: readonly (string | null)[]): string => facts.filter(Boolean).join(' · ')

const minutesText = ({ minutes }: GalleryEntry): string | null =>
  minutes === null ? null : sharedTranslator('shell')('gallery.minutes', { count: minutes })

/** What it is, and how long it took. */
export const exampleFacts = (entry: GalleryEntry): string =>
  joined([entry.badge, minutesText(entry)])

/** How it came about. */
export function exampleOrigin(entry: GalleryEntry): string {
  const t = sharedTranslator('shell')
  const { model, needs } = entry
  return joined([
    model && t('gallery.builtWith', { model }),
    minutesText(entry),
    needs && t('gallery.needs', { needs }),
  ])
}
