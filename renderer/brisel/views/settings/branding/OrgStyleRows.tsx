import { displayStyleLocked } from '../../../../lib/display-styles'
import { useTexts } from '../../../../lib/i18n'
import { DEFAULT_CUSTOM_THEME, stockBackground } from '../../../../lib/look/custom-theme'
import { Icon, SegmentedControl } from '../../../../ui'
import { SettingsRow } from '../layout/SettingsSectionCard'
import { RecipeRows } from '../look/RecipeRows'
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
            'aria-label': t('branding.theme.notSetAriaLabel'),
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
            'aria-label': t('branding.style.notSetAriaLabel'),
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
  const look = useBranding(({ draft }) => draft)
  if (displayStyleLocked || look.skin !== 'custom') return null
  const recipe = {
    accent: look.accent ?? DEFAULT_CUSTOM_THEME.accent,
    bgLight: look.backgroundLight,
    bgDark: look.backgroundDark,
    radius: look.radius ?? DEFAULT_CUSTOM_THEME.radius,
    font: look.font ?? DEFAULT_CUSTOM_THEME.font,
  }
  return (
    <RecipeRows
      of="branding"
      recipe={recipe}
      onChange={({ bgLight, bgDark, ...same }) =>
        editBranding({
          ...same,
          ...(bgLight !== undefined && { backgroundLight: bgLight }),
          ...(bgDark !== undefined && { backgroundDark: bgDark }),
        })
      }
    />
  )
}
