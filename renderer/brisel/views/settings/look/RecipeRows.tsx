import { useTexts } from '../../../../lib/i18n'
import type { CustomTheme } from '../../../../lib/look/custom-theme'
import { SettingsRow } from '../layout/SettingsSectionCard'
import { BackgroundField, ColourField, CornersChoice, TypefaceChoice } from './custom-look'

type Recipe = Omit<CustomTheme, 'scanlines'>

interface RecipeRowsProps {
  /** One's own look, or that of everybody in the organisation. */
  readonly of: 'appearance' | 'branding'
  readonly recipe: Recipe
  readonly onChange: (change: Partial<Recipe>) => void
}

/** Of what a look is made that somebody designs. */
export function RecipeRows({ of, recipe, onChange }: RecipeRowsProps) {
  const t = useTexts('settings')
  return (
    <>
      <SettingsRow
        beside
        title={t('appearance.accent.title')}
        subtitle={t(`${of}.accent.subtitle`)}
      >
        <ColourField
          label={t(`${of}.accent.ariaLabel`)}
          value={recipe.accent}
          onChange={(accent) => onChange({ accent })}
        />
      </SettingsRow>
      <SettingsRow
        beside
        title={t('appearance.background.lightTitle')}
        subtitle={t(`${of}.background.lightSubtitle`)}
      >
        <BackgroundField
          theme="light"
          label={t(`${of}.background.lightAriaLabel`)}
          defaultLabel={t(`${of}.background.lightDefaultAriaLabel`)}
          value={recipe.bgLight}
          onChange={(bgLight) => onChange({ bgLight })}
        />
      </SettingsRow>
      <SettingsRow
        beside
        title={t('appearance.background.darkTitle')}
        subtitle={t(`${of}.background.darkSubtitle`)}
      >
        <BackgroundField
          theme="dark"
          label={t(`${of}.background.darkAriaLabel`)}
          defaultLabel={t(`${of}.background.darkDefaultAriaLabel`)}
          value={recipe.bgDark}
          onChange={(bgDark) => onChange({ bgDark })}
        />
      </SettingsRow>
      <SettingsRow
        beside
        title={t('appearance.corners.title')}
        subtitle={t('appearance.corners.subtitle')}
      >
        <CornersChoice
          of={of}
          label={t(`${of}.corners.ariaLabel`)}
          value={recipe.radius}
          onChange={(radius) => onChange({ radius })}
        />
      </SettingsRow>
      <SettingsRow
        beside
        title={t('appearance.typeface.title')}
        subtitle={t(`${of}.typeface.subtitle`)}
      >
        <TypefaceChoice
          of={of}
          label={t(`${of}.typeface.ariaLabel`)}
          value={recipe.font}
          onChange={(font) => onChange({ font })}
        />
      </SettingsRow>
    </>
  )
}
