/*
 * Turns a shared resource into one line of text, joining whichever of its maker, last editor and
 * time of change are known with a middle dot.
 */
import { currentUiLocale, useTexts } from '../../../lib/i18n'
import { timeOf } from '../../lib/relative-time'
import { attributionOf } from '../../lib/shared-items'

interface ResourceAttributionProps {
  readonly resource: Parameters<typeof attributionOf>[0]
  readonly className?: string
}

/** Who made something that members share, and who changed it last. */
export function ResourceAttribution({ resource, className }: ResourceAttributionProps) {
  const t = useTexts('library')
  const told = attributionOf(resource)
  // Without an attribution there is no paragraph at all, so callers need no check of their own.
  if (!told) return null
  const { createdBy, lastModifiedBy, lastModifiedAt } = told
  // A time of 0 or below leaves the date out: the condition gives false, which `filter(Boolean)`
  // drops before joining.
  const time = timeOf(lastModifiedAt)
  return (
    <p className={className}>
      {[
        createdBy && t('attribution.createdBy', { name: createdBy }),
        lastModifiedBy && t('attribution.lastModifiedBy', { name: lastModifiedBy }),
        time > 0 && new Date(time).toLocaleString(currentUiLocale()),
      ]
        .filter(Boolean)
        .join(' · ')}
    </p>
  )
}
