import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { SegmentedControl } from '../../../../ui'
import { agentLabel } from '../../../state/store/server'
import { setSetting, useSetting } from '../draft/settings-draft'
import { SettingsRow, SettingsSectionCard, SwitchRow } from '../layout/SettingsSectionCard'

const MODES = ['autopilot', 'copilot', 'off'] as const

/** What the agent keeps, and how it works by itself. */
export function MemorySection() {
  const t = useTexts('settings')
  const agent = useStore(agentLabel)
  const mode = useSetting('memoryMode')
  return (
    <SettingsSectionCard title={t('memory.title')}>
      <SettingsRow
        beside
        title={t('memory.mode.title')}
        subtitle={t('memory.mode.subtitle', { agent })}
      >
        <SegmentedControl
          aria-label={t('memory.mode.ariaLabel')}
          value={MODES.find((known) => known === mode) ?? 'autopilot'}
          onValueChange={(next) => setSetting('memoryMode', next)}
          options={MODES.map((value) => ({
            value,
            label: t(`memory.mode.${value}`),
            tooltip:
              value === 'off' ? t('memory.mode.offHint') : t(`memory.mode.${value}Hint`, { agent }),
          }))}
        />
      </SettingsRow>
      <SwitchRow
        title={t('memory.episodic.title')}
        subtitle={t('memory.episodic.subtitle')}
        checked={useSetting('episodicMemory') !== false}
        onChange={(isOn) => setSetting('episodicMemory', isOn)}
      />
      <SwitchRow
        title={t('memory.dashboards.title')}
        subtitle={t('memory.dashboards.subtitle')}
        checked={useSetting('proactiveDashboards') === true}
        onChange={(isOn) => setSetting('proactiveDashboards', isOn)}
      />
      <SwitchRow
        title={t('memory.actFirst.title')}
        subtitle={t('memory.actFirst.subtitle')}
        checked={useSetting('actFirst') !== false}
        onChange={(isOn) => setSetting('actFirst', isOn)}
      />
    </SettingsSectionCard>
  )
}
