import { autoSaveSetting } from '../draft/auto-save'
import { AutoSaveBadge } from '../layout/AutoSaveBadge'
import { SwitchRow } from '../layout/SettingsSectionCard'

interface AutoSwitchRowProps {
  readonly name: string
  readonly title: string
  readonly subtitle: string
  readonly label?: string
  readonly checked: boolean
}

/** A switch that is saved as soon as it is pressed. */
export const AutoSwitchRow = ({ name, ...row }: AutoSwitchRowProps) => (
  <SwitchRow {...row} onChange={(isOn) => autoSaveSetting(name, isOn)}>
    <AutoSaveBadge settingKey={name} />
  </SwitchRow>
)
