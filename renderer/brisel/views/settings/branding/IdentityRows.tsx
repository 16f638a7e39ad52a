import { useId } from 'react'
import { brandProductName } from '../../../../lib/product-name'
import { ORGANIZATION_SETTINGS_URL } from '../../../../lib/hosted/hosted-links'
import { useTexts } from '../../../../lib/i18n'
import { orgSidebarName } from '../../../../lib/look/org-branding'
import { useStore } from '../../../../lib/store'
import { STOCK_WORDMARK } from '../../../../../shared/product-name'
import { Button, Icon, Input, SegmentedControl } from '../../../../ui'
import { useOpenConsole } from '../../../state/account/plan-upgrade'
import { orgBranding } from '../../../state/data/branding'
import { SettingsRow } from '../layout/SettingsSectionCard'
import { editBranding, isTitleMissing, useBranding } from './branding-draft'
import '../layout/layout.css'
import './branding.css'

const useCompanyTitle = (): string =>
  orgSidebarName(useStore(orgBranding)?.orgName, brandProductName(STOCK_WORDMARK))

export function SidebarTitleRow() {
  const t = useTexts('settings')
  const company = useCompanyTitle()
  const { mode, title, saved } = useBranding(({ draft, saved }) => ({
    mode: draft.sidebarTitleMode,
    title: draft.sidebarTitle ?? '',
    saved: saved.sidebarTitle,
  }))
  const shown = {
    company,
    custom: title.trim() || t('branding.sidebarTitle.noTitle'),
    none: t('branding.sidebarTitle.logoOnly'),
  }
  return (
    <SettingsRow
      title={t('branding.sidebarTitle.title')}
      subtitle={t('branding.sidebarTitle.subtitle')}
    >
      <SegmentedControl
        aria-label={t('branding.sidebarTitle.ariaLabel')}
        value={mode}
        onValueChange={(next) =>
          editBranding({
            sidebarTitleMode: next,
            ...(next === 'custom' && { sidebarTitle: title || saved || company }),
          })
        }
        options={[
          {
            value: 'company',
            label: t('branding.sidebarTitle.company'),
            tooltip: t('branding.sidebarTitle.companyHint'),
          },
          {
            value: 'custom',
            label: t('branding.sidebarTitle.custom'),
            tooltip: t('branding.sidebarTitle.customHint'),
          },
          {
            value: 'none',
            label: t('branding.sidebarTitle.none'),
            tooltip: t('branding.sidebarTitle.noneHint'),
            'aria-label': t('branding.sidebarTitle.noneAriaLabel'),
          },
        ]}
      />
      {mode === 'custom' && <TitleField title={title} placeholder={company} />}
      <p className="setting-note">
        {t('branding.sidebarTitle.preview')} <b className="branding-title">{shown[mode]}</b>
      </p>
    </SettingsRow>
  )
}

function TitleField({
  title,
  placeholder,
}: {
  readonly title: string
  readonly placeholder: string
}) {
  const t = useTexts('settings')
  const error = useId()
  const isMissing = useBranding(isTitleMissing)
  return (
    <>
      <Input
        required
        maxLength={40}
        aria-label={t('branding.sidebarTitle.customAriaLabel')}
        aria-invalid={isMissing || undefined}
        aria-describedby={isMissing ? error : undefined}
        placeholder={placeholder}
        value={title}
        onChange={(sidebarTitle) => editBranding({ sidebarTitle })}
      />
      {isMissing && (
        <p id={error} className="field-error" role="alert">
          {t('branding.sidebarTitle.required')}
        </p>
      )}
    </>
  )
}

/** Pictures are changed where the organisation itself is. */
export function LogoRow() {
  const t = useTexts('settings')
  const openConsole = useOpenConsole()
  const branding = useStore(orgBranding)
  const { iconUrl = null, logoUrl = null, logoDarkUrl = null } = branding ?? {}
  const hasNone = !iconUrl && !logoUrl && !logoDarkUrl
  return (
    <SettingsRow title={t('branding.logo.title')} subtitle={t('branding.logo.subtitle')}>
      {hasNone ? (
        <p className="setting-note">{t('branding.logo.noneSet')}</p>
      ) : (
        <div className="branding-pictures">
          {iconUrl && <img src={iconUrl} alt={t('branding.logo.iconAlt')} width={32} height={32} />}
          {logoUrl && <img src={logoUrl} alt={t('branding.logo.logoAlt')} height={32} />}
          {logoDarkUrl && (
            <img
              className="on-dark"
              src={logoDarkUrl}
              alt={t('branding.logo.logoDarkAlt')}
              height={32}
            />
          )}
        </div>
      )}
      <Button
        size="sm"
        title={t('branding.logo.opensInBrowser')}
        onClick={() => openConsole(ORGANIZATION_SETTINGS_URL)}
      >
        {t('branding.logo.editInConsole')}
        <Icon of="arrowUpRight" size={14} />
      </Button>
    </SettingsRow>
  )
}
