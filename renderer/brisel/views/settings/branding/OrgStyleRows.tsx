import { displayStyleLocked } from '../../../../lib/display-styles'
import { useTexts } from '../../../../lib/i18n'
import { DEFAULT_CUSTOM_THEME, stockBackground } from '../../../../lib/look/custom-theme'
import { Icon, SegmentedControl } from '../../../../ui'
import { SettingsRow } from '../layout/SettingsSectionCard'
import { BackgroundField, ColourField, CornersChoice, TypefaceChoice } from '../look/custom-look'
import { useStyleOptions } from '../look/StyleRows'
import { editBranding, useBranding, useDraftedLook } from './branding-draft'

const NOT_SET = 'none'

export function OrgThemeRow() {
  const t = useTexts('settings')
  return (
    <SettingsRow beside title={t('branding.theme.title')} subtitle={t('branding.theme.subtitle')}>
      <SegmentedControl
        aria-label={t('branding.theme.ariaLabel')}
        value={useDraftedLook('defaultTheme') ?? NOT_SET}
        onValueChange={(theme) => editBranding({ defaultTheme: theme === NOT_SET ? null : theme })}
        options={[
          {
            value: NOT_SET,
            label: t('branding.theme.notSet'),
          },
          {
            value: 'light',
            label: t('appearance.theme.light'),
            icon: <Icon of="sun" size={14} />,
            'aria-label': t('branding.theme.lightAriaLabel'),
          },
          {
            value: 'dark',
            label: t('appearance.theme.dark'),
            icon: <Icon of="moon" size={14} />,
            'aria-label': t('branding.theme.darkAriaLabel'),
          },
        ]}
      />
    </SettingsRow>
  )
}

export function OrgStyleRow() {
  const t = useTexts('settings')
  const skins = useStyleOptions((name) => t('branding.style.optionAriaLabel', { name }))
  const { skin, isPlain } = useBranding(({ draft }) => ({
    skin: draft.skin,
    isPlain: draft.backgroundLight === null && draft.backgroundDark === null,
  }))
  if (displayStyleLocked) {
    return (
      <SettingsRow
        title={t('branding.style.title')}
        subtitle={t('branding.style.deploymentLocked')}
      />
    )
  }
  const choose = (next: string) => {
    const begins = next === 'custom' && skin !== 'custom' && isPlain
    editBranding({
      skin: next === NOT_SET ? null : next,
      ...(begins && {
        backgroundLight: stockBackground('light'),
        backgroundDark: stockBackground('dark'),
      }),
    })
  }
  return (
    <SettingsRow beside title={t('branding.style.title')} subtitle={t('branding.style.subtitle')}>
      <SegmentedControl
        aria-label={t('branding.style.ariaLabel')}
        value={skin ?? NOT_SET}
        onValueChange={choose}
        options={[
          {
            value: NOT_SET,
            label: t('branding.style.notSet'),
            tooltip: t('branding.style.notSetHint'),
          },
          ...skins,
        ]}
      />
    </SettingsRow>
  )
}

/** The look that an organisation designs for itself. */
export function OrgCustomLookRows() {
  const t = useTexts('settings')
  const look = useBranding(({ draft }) => draft)
  if (displayStyleLocked || look.skin !== 'custom') return null
  return (
    <>
      <SettingsRow
        beside
        title={t('appearance.accent.title')}
        subtitle={t('branding.accent.subtitle')}
      >
        <ColourField
          label={t('branding.accent.ariaLabel')}
          value={look.accent ?? DEFAULT_CUSTOM_THEME.accent}
          onChange={(accent) => editBranding({ accent })}
        />
      </SettingsRow>
      <SettingsRow
        beside
        title={t('appearance.background.lightTitle')}
        subtitle={t('branding.background.lightSubtitle')}
      >
        <BackgroundField
          theme="light"
          label={t('branding.background.lightAriaLabel')}
          defaultLabel={t('branding.background.lightDefaultAriaLabel')}
          value={look.backgroundLight}
          onChange={(backgroundLight) => editBranding({ backgroundLight })}
        />
      </SettingsRow>
      <SettingsRow
        beside
        title={t('appearance.background.darkTitle')}
        subtitle={t('branding.background.darkSubtitle')}
      >
        <BackgroundField
          theme="dark"
          label={t('branding.background.darkAriaLabel')}
          defaultLabel={t('branding.background.darkDefaultAriaLabel')}
          value={look.backgroundDark}
          onChange={(backgroundDark) => editBranding({ backgroundDark })}
        />
      </SettingsRow>
      <SettingsRow
        beside
        title={t('appearance.corners.title')}
        subtitle={t('appearance.corners.subtitle')}
      >
        <CornersChoice
          label={t('branding.corners.ariaLabel')}
          value={look.radius ?? DEFAULT_CUSTOM_THEME.radius}
          onChange={(radius) => editBranding({ radius })}
        />
      </SettingsRow>
      <SettingsRow
        beside
        title={t('appearance.typeface.title')}
        subtitle={t('branding.typeface.subtitle')}
      >
        <TypefaceChoice
          label={t('branding.typeface.ariaLabel')}
          value={look.font ?? DEFAULT_CUSTOM_THEME.font}
          onChange={(font) => editBranding({ font })}
        />
      </SettingsRow>
    </>
  )
}
