/*
 * Shows the current update banner as a button that runs the banner's own action, with a close
 * button if the banner can be dismissed. The banner comes from shared update state, and nothing is
 * drawn without one. A dismissible banner gets a tooltip built here about updating by hand; others
 * bring their own hint.
 */
import { STOCK_PRODUCT_NAME } from '../../../../shared/product-name'
import { debInstallStep, type UpdateBanner } from '../../../../shared/updates/update-banner'
import { useTexts } from '../../../lib/i18n'
import { IconButton, Tooltip } from '../../../ui'
import { actOnUpdate, dismissShellUpdate, useUpdateBanner } from '../../state/data/app-updates'
import './checklist.css'

/** The one update that matters most, with its one step. */
export function UpdatePill() {
  const t = useTexts('shell')
  const banner = useUpdateBanner()
  // Called before the null check because hooks must run on every render, which is why it accepts a
  // null banner.
  const manualHint = useManualHint(banner)
  if (!banner) return null
  const { title, action, actionLabel, disabled, dismissible, tone } = banner
  return (
    <div className="update" data-tone={tone}>
      <Tooltip content={dismissible ? manualHint : banner.hint} side="top">
        <button type="button" disabled={disabled} onClick={() => actOnUpdate(action)}>
          <span className="dot" />
          <span role={tone === 'error' ? 'alert' : 'status'}>{title}</span>
          {actionLabel && <b>{actionLabel}</b>}
        </button>
      </Tooltip>
      {dismissible && (
        <IconButton
          of="close"
          size="xs"
          label={t('sidebar.update.dismiss')}
          tooltip={t('ui.toast.dismiss')}
          onClick={dismissShellUpdate}
        />
      )}
    </div>
  )
}

function useManualHint(banner: UpdateBanner | null): string {
  const t = useTexts('shell')
  const app = useTexts('app')
  // With no banner, `version` is undefined and `debInstaller` false, so the hook still returns a
  // text, which goes unused.
  const { version, debInstaller = false } = banner ?? {}
  const product = STOCK_PRODUCT_NAME
  const step = debInstaller ? debInstallStep(version, app) : t('sidebar.update.openToUpdate')
  // With version 1.2.0 the text names it; a missing or empty version takes the wording without
  // one.
  return version
    ? t('sidebar.update.manualTooltipVersion', { product, version, step })
    : t('sidebar.update.manualTooltip', { product, step })
}
