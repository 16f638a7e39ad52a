import { useTexts } from '../../../../lib/i18n'
import { Tooltip } from '../../../../ui'
import { SettingToggleRow } from '../../../components/common/SettingToggleRow'
import { alwaysOnHelp } from '../../../lib/sharing/sharing-texts'
import './skill-sharing.css'

interface AlwaysOnSwitchProps {
  readonly checked: boolean
  readonly onChange: (checked: boolean) => void
  /** Why it cannot be changed. */
  readonly lockReason: string | null
}

/** Whether the agent has a skill in mind in every task of those who use it. */
export function AlwaysOnSwitch({ checked, onChange, lockReason }: AlwaysOnSwitchProps) {
  const t = useTexts('projects')
  return (
    <Tooltip content={lockReason}>
      <div className="skill-always-on">
        <SettingToggleRow
          label={t('messages.orgSharing.alwaysOnLabel')}
          hint={alwaysOnHelp(checked)}
          checked={checked}
          disabled={lockReason !== null}
          onChange={onChange}
        />
      </div>
    </Tooltip>
  )
}
