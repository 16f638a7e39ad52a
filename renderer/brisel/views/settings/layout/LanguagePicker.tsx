/*
 * Lets the person choose the language of the interface, or leave it to the system. The choice is
 * read from and written to the i18n library directly, so it passes through neither the settings
 * draft nor the save bar.
 */
import {
  LOCALE_NATIVE_NAMES,
  SUPPORTED_LOCALES,
  SYSTEM_PREFERENCE,
  isLanguagePreference,
} from '../../../../../shared/i18n/locales'
import {
  setLanguagePreference,
  systemUiLocale,
  useLanguagePreference,
  useTexts,
} from '../../../../lib/i18n'
import { Select } from '../../../../ui'

export function LanguagePicker() {
  const t = useTexts('settings')
  const preference = useLanguagePreference()
  const language = LOCALE_NATIVE_NAMES[systemUiLocale()]
  return (
    <Select
      variant="pill"
      label={t('language.title')}
      ariaLabel={t('language.ariaLabel')}
      menuMinWidth={200}
      value={preference}
      options={[
        { value: SYSTEM_PREFERENCE, label: t('language.matchSystem', { language }) },
        ...SUPPORTED_LOCALES.map((value) => ({ value, label: LOCALE_NATIVE_NAMES[value] })),
      ]}
      onValueChange={(next) => {
        // Narrows the picked value to a known preference; anything else is ignored.
        if (isLanguagePreference(next)) void setLanguagePreference(next)
      }}
    />
  )
}
