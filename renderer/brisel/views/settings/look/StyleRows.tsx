import {
  DISPLAY_STYLES,
  defaultDisplayStyle,
  displayStyleLabel,
  displayStyleLocked,
  normalizeDisplayStyle,
} from '../../../../lib/display-styles'
import { useTexts } from '../../../../lib/i18n'
import type { CustomTheme } from '../../../../lib/look/custom-theme'
import {
  look,
  setCustomTheme,
  setSkin,
  setTheme,
  shownCustomTheme,
} from '../../../../lib/look/look'
import { useStore } from '../../../../lib/store'
import { Icon, SegmentedControl } from '../../../../ui'
import { SettingsRow, SwitchRow } from '../layout/SettingsSectionCard'
import { RecipeRows } from './RecipeRows'

/** The hints are texts of the catalogue for the app's own styles, and come with a deployment's. */
export function useStyleOptions(nameOf: (label: string) => string) {
  const t = useTexts('settings')
  return DISPLAY_STYLES.map(({ id, icon, title }) => {
    const label = displayStyleLabel(id)
    const isOwn = id === 'normal' || id === '8bit' || id === 'custom'
    return {
      value: id,
      label,
      icon: icon && <Icon of={icon} size={14} />,
      tooltip: isOwn ? t(`appearance.skins.${id}.title`) : title,
      'aria-label': nameOf(label),
    }
  })
}

export function StyleRow() {
  const t = useTexts('settings')
  const { skin } = useStore(look)
  const options = useStyleOptions((name) => t('appearance.style.optionAriaLabel', { name }))
  if (displayStyleLocked) {
    return (
      <SettingsRow
        title={t('appearance.style.title')}
        subtitle={t('appearance.style.lockedSubtitle')}
      >
        {displayStyleLabel(defaultDisplayStyle)}
      </SettingsRow>
    )
  }
  return (
    <SettingsRow
      beside
      title={t('appearance.style.title')}
      subtitle={t('appearance.style.subtitle')}
    >
      <SegmentedControl
        aria-label={t('appearance.style.ariaLabel')}
        value={normalizeDisplayStyle(skin)}
        onValueChange={setSkin}
        options={options}
      />
    </SettingsRow>
  )
}

export function ThemeRow() {
  const t = useTexts('settings')
  const { theme } = useStore(look)
  return (
    <SettingsRow
      beside
      title={t('appearance.theme.title')}
      subtitle={t('appearance.theme.subtitle')}
    >
      <SegmentedControl
        aria-label={t('appearance.theme.ariaLabel')}
        value={theme}
        onValueChange={setTheme}
        options={[
          {
            value: 'light',
            label: t('appearance.theme.light'),
            icon: <Icon of="sun" size={14} />,
            tooltip: t('appearance.theme.lightHint'),
            'aria-label': t('appearance.theme.lightAriaLabel'),
          },
          {
            value: 'dark',
            label: t('appearance.theme.dark'),
            icon: <Icon of="moon" size={14} />,
            tooltip: t('appearance.theme.darkHint'),
            'aria-label': t('appearance.theme.darkAriaLabel'),
          },
        ]}
      />
    </SettingsRow>
  )
}

/** The look that somebody designs for themselves. */
export function CustomLookRows() {
  const t = useTexts('settings')
  useStore(look)
  const recipe = shownCustomTheme()
  const change = (changes: Partial<CustomTheme>) => setCustomTheme({ ...recipe, ...changes })
  return (
    <>
      <RecipeRows of="appearance" recipe={recipe} onChange={change} />
      <SwitchRow
        title={t('appearance.scanlines.title')}
        subtitle={t('appearance.scanlines.subtitle')}
        label={t('appearance.scanlines.ariaLabel')}
        checked={recipe.scanlines}
        onChange={(scanlines) => change({ scanlines })}
      />
    </>
  )
}
