/*
 * Draws a small button such as +2 that goes on to the next notice, or nothing when no other waits.
 */
import { useTexts } from '../../../lib/i18n'
import { Button, Tooltip } from '../../../ui'

interface ShowMoreNoticesProps {
  readonly count: number
  readonly onShowNext: () => void
}

export function ShowMoreNotices({ count, onShowNext }: ShowMoreNoticesProps) {
  const t = useTexts('code')
  // Stays below the hook, since React needs the same hooks in each render.
  if (count < 1) return null
  const name = t('composerLip.showMore', { count })
  return (
    <Tooltip content={name}>
      <Button variant="subtle" size="sm" aria-label={name} onClick={onShowNext}>
        +{count}
      </Button>
    </Tooltip>
  )
}
