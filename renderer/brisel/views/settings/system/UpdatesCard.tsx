/*
 * Puts the row for the running version above the row that looks for newer ones, inside the shared
 * settings frame with its save bar; it keeps no state and passes none to either row.
 */
import { useTexts } from '../../../../lib/i18n'
import { SettingsSaveBar } from '../layout/SettingsSaveBar'
import { SettingsSaveFooter } from '../layout/SettingsSaveFooter'
import { SettingsSectionCard } from '../layout/SettingsSectionCard'
import { SoftwareRow } from './SoftwareRow'
import { VersionRow } from './VersionRow'

/** Which version runs, and whether there is a newer one. */
export function UpdatesCard() {
  const t = useTexts('settings')
  return (
    <SettingsSaveFooter footer={<SettingsSaveBar />}>
      <SettingsSectionCard title={t('nav.items.updates')}>
        <VersionRow />
        <SoftwareRow />
      </SettingsSectionCard>
    </SettingsSaveFooter>
  )
}
