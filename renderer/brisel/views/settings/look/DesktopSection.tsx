import { useTexts } from '../../../../lib/i18n'
import { useSetting } from '../draft/settings-draft'
import { SettingsSaveFooter } from '../layout/SettingsSaveFooter'
import { SettingsSectionCard } from '../layout/SettingsSectionCard'
import { AutoSwitchRow } from './AutoSwitchRow'

export function DesktopSection() {
  const t = useTexts('settings')
  return (
    <SettingsSaveFooter autoSaved>
      <SettingsSectionCard title={t('desktop.title')}>
        <AutoSwitchRow
          name="scheduleKeepAwake"
          title={t('desktop.keepAwake.title')}
          subtitle={t('desktop.keepAwake.subtitle')}
          checked={useSetting('scheduleKeepAwake') !== false}
        />
      </SettingsSectionCard>
    </SettingsSaveFooter>
  )
}
