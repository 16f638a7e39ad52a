import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { useViewportBreakpoints } from '../../../lib/page/use-viewport-breakpoints'
import { host } from '../../../platform/host'
import { Button, Popover, useIsBehind } from '../../../ui'
import { navigateTo } from '../../state/navigation'
import { closeArtifactTip, isArtifactTipOpen } from '../../state/onboarding'
import { navPopoutOpen } from '../../state/store/frame'
import './checklist.css'

const LAYER = 2000

interface FirstArtifactTipProps {
  readonly anchor: Element | null
  /** The sidebar is out of sight. */
  readonly isHidden: boolean
}

/** Points at the way to the artifacts when the first one is there. */
export function FirstArtifactTip({ anchor, isHidden }: FirstArtifactTipProps) {
  const t = useTexts('setup')
  const isOpen = useStore(isArtifactTipOpen)
  const isPopoutOpen = useStore(navPopoutOpen)
  const { isNarrow } = useViewportBreakpoints()
  // Whoever is in a dialog reads this later: it would lie above, and take their Escape.
  const isBehind = useIsBehind(anchor)
  if (!isOpen || !anchor || isHidden || isBehind || (isNarrow && !isPopoutOpen)) return null
  return (
    <Popover
      open
      onOpenChange={closeArtifactTip}
      anchor={anchor}
      // Beside it stands the answer, which is being read.
      side="bottom"
      align="start"
      sideOffset={10}
      zIndex={LAYER}
      arrow
      initialFocus={false}
      finalFocus={false}
      ariaLabel={t('firstArtifactTip.ariaLabel')}
      className="artifact-tip"
    >
      <p>{t(`firstArtifactTip.${host.offers.account ? 'body' : 'bodyUnshared'}`)}</p>
      <div className="artifact-tip-actions">
        <Button size="sm" variant="subtle" onClick={closeArtifactTip}>
          {t('firstArtifactTip.gotIt')}
        </Button>
        <Button
          size="sm"
          variant="primary"
          onClick={() => {
            closeArtifactTip()
            navigateTo('artifacts')
          }}
        >
          {t('firstArtifactTip.showMe')}
        </Button>
      </div>
    </Popover>
  )
}
